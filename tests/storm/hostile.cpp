#include "tests/storm/hostile.h"

#include <exception>
#include <utility>

#include "tests/service/pdu.h"
#include "tests/support/deceptiveimages.h"

namespace wyltest {
namespace {

std::vector<std::string> keep(const std::vector<std::string>& images, StandInService& service) {
  std::vector<std::string> addresses;
  for (const std::string& image : images) addresses.push_back(service.rest().keep("picture", image));
  return addresses;
}

void lie(Hostile& self, Dice& dice) { self.say(self.forger().forged(Forger::Topic::others, dice), dice); }
void scribble(Hostile& self, Dice& dice) { self.say(self.forger().forged(Forger::Topic::drawings, dice), dice); }

template <void (*idea)(Hostile& self, Dice& dice), int kTimes>
void flood(Hostile& self, Dice& dice) {
  for (int i = 0; i < kTimes; ++i) idea(self, dice);
}

void repeat(Hostile& self, Dice& dice) {
  const room_pdu::Packet pdu = self.forger().forged(Forger::Topic::others, dice);
  for (int i = 0; i < 1000; ++i) self.say(pdu, dice);
}

// Short messages that mean much. Nobody may fill the memory of the others with them, or hold up their calls.

/// With each word comes who he is.
void chatter(Hostile& self, Dice& dice) {
  room_pdu::UserInfoMsg himself;
  himself.add_user()->set_node_id(self.nodeId());
  himself.mutable_user(0)->set_user_name(std::string(60'000, 'm'));
  self.say(makePdu(room_pdu::USER_INFO_MSG, himself), dice);
  room_pdu::TextMsg word;
  word.set_content("hi");
  const room_pdu::Packet pdu = makePdu(room_pdu::PRIVATE_TEXT_MSG, word, /*src=*/0, self.anybody(dice));
  for (int i = 0; i < 25'000; ++i) self.send(pdu);
}

/// On a whiteboard of his own.
room_pdu::UpdateAnnotationMsg drawing(int operation, room_pdu::AnnotationType type) {
  room_pdu::UpdateAnnotationMsg message;
  message.set_opertype(operation);
  message.set_objectid(Hostile::kName);
  message.set_annotationtype(type);
  message.set_annotationid("it");
  message.set_operuserid(Hostile::kName);
  return message;
}

void makeBoard(Hostile& self, Dice& dice, const std::string& image) {
  room_pdu::UpdateBoardMsg message;
  message.set_opertype(1);
  message.set_operuserid(Hostile::kName);
  message.set_boardid(Hostile::kName);
  message.mutable_board()->set_owneruserid(Hostile::kName);
  message.mutable_board()->set_width(800);
  message.mutable_board()->set_height(600);
  message.mutable_board()->set_bgimage(image);
  self.say(makePdu(room_pdu::UPDATE_BOARD_MSG, message), dice);
}

void undoAndRedo(Hostile& self, Dice& dice) {
  makeBoard(self, dice, "");
  auto line = drawing(1, room_pdu::annotation_tool_polyline);
  line.mutable_annmutlipt()->mutable_objectbase()->set_annotationid("it");
  room_pdu::Point point;
  point.set_x(800);
  point.set_y(600);
  for (int i = 0; i < 7000; ++i) *line.mutable_annmutlipt()->add_points() = point;
  self.say(makePdu(room_pdu::UPDATE_ANNOTATION_MSG, line), dice);
  for (int i = 0; i < 20'000; ++i) {  // Newcomers would have no time to read all that.
    const auto type = i % 2 == 0 ? room_pdu::annotation_tool_undo : room_pdu::annotation_tool_redo;
    self.tellPresent(makePdu(room_pdu::UPDATE_ANNOTATION_MSG, drawing(3, type)));
  }
}

/// One after the other, such floods may add up to much.
template <void (*idea)(Hostile& self, Dice& dice)>
void onlyOnce(Hostile& self, Dice& dice) {
  if (!std::exchange(self.hasFlooded, true)) idea(self, dice);
}

/// Behind his whiteboard, and on it.
void showImage(Hostile& self, Dice& dice) {
  makeBoard(self, dice, dice.oneOf(self.images()));
  auto image = drawing(1, room_pdu::annotation_tool_img);
  image.mutable_img()->mutable_objectbase()->set_annotationid("it");
  image.mutable_img()->mutable_im()->set_file_url(dice.oneOf(self.images()));
  image.mutable_img()->mutable_im()->set_w(100);
  image.mutable_img()->mutable_im()->set_h(100);
  self.say(makePdu(room_pdu::UPDATE_ANNOTATION_MSG, image), dice);
}

/// What somebody else has said about himself and his devices, he says of himself.
void claim(Hostile& self, Dice& dice) {
  if (const auto claim = self.forger().claimedBy(self.nodeId(), self.others(), dice)) self.say(*claim, dice);
}

/// The service may believe him, and tell newcomers.
void publish(Hostile& self, Dice& dice) {
  const auto claim = self.forger().claimedBy(self.nodeId(), self.others(), dice, room_pdu::PUB_ROOM_RESOURCE_MSG);
  if (claim) self.ask(*claim);
}

void leave(Hostile& self, Dice&) { self.leave(); }

/// The service keeps these back when they are about others; another one may not.
bool isKeptBack(room_pdu::RoomPduType type) {
  return (type >= room_pdu::ADD_WEBCAM_MSG && type <= room_pdu::UPDATE_DESKTOP_MSG) ||
         type == room_pdu::PUB_ROOM_RESOURCE_MSG || type == room_pdu::UNPUB_ROOM_RESOURCE_MSG ||
         type == room_pdu::ROOM_RESOURCE_INFOS || type == room_pdu::MEDIA_PLAY_EVENT_NOTIFY ||
         type == room_pdu::MODIFY_RESOURCE_REQ;
}

}  // namespace

const Ideas<Hostile> kHostileIdeas = {
    {"lie", lie, 200},
    {"scribble", scribble, 100},
    {"claim", claim, 50},
    {"publish", publish, 50},
    {"floodWithLies", flood<lie, 300>, 3},
    {"floodWithScribbles", flood<scribble, 300>, 3},
    {"repeat", repeat, 3},
    {"chatter", onlyOnce<chatter>, 6},
    {"undoAndRedo", onlyOnce<undoAndRedo>, 6},
    {"showImage", showImage, 10},
    {"leave", leave, 5},
};

bool isScribble(const Step& step) { return step.what == "scribble" || step.what == "floodWithScribbles"; }

Hostile::Hostile(StandInService& service)
    : service_(service), images_(keep(deceptiveImages(), service)), forger_(images_.front()) {}

void Hostile::act(const Step& step) {
  try {
    if (!client_) enter();
    listen();
    wyltest::act(*this, kHostileIdeas, step);
  } catch (const std::exception&) {  // The service is in trouble.
    client_.reset();
  }
}

void Hostile::enter() {
  client_ = std::make_unique<RawSignalClient>(service_.ports().room);
  const std::string token = service_.accessToken();
  client_->askToOpen(token);
  client_->openReply();
  client_->askToJoin(token, "lobby", kName);
  const room_pdu::InviteRoomRep1 reply = client_->joinReply();
  if (reply.result() != 0) throw std::runtime_error("is refused");
  nodeId_ = reply.node_id();
}

void Hostile::listen() {
  while (client_->hasMore()) {
    const room_pdu::Packet pdu = client_->receive();
    lastReceived_ = std::max(lastReceived_, pdu.priority());
    forger_.hear(pdu);
  }
  client_->ping(lastReceived_);
  others_.clear();
  for (const auto& [userId, user] : service_.room("lobby").users()) {
    if (userId != kName) others_.push_back(user.node_id());
  }
}

void Hostile::say(room_pdu::Packet pdu, Dice& dice) {
  pdu.set_dst(anybody(dice));
  send(std::move(pdu));
}

void Hostile::send(room_pdu::Packet pdu) { isKeptBack(pdu.type()) ? tellPresent(std::move(pdu)) : ask(std::move(pdu)); }

void Hostile::ask(room_pdu::Packet pdu) {
  pdu.set_src(nodeId_);
  pdu.clear_priority();
  client_->send(pdu);
}

void Hostile::tellPresent(room_pdu::Packet pdu) {
  pdu.set_src(nodeId_);
  pdu.clear_priority();
  service_.room("lobby").send(pdu);
}

}  // namespace wyltest
