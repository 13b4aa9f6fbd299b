#include "tests/storm/hostile.h"

#include <exception>
#include <utility>

namespace wyltest {
namespace {

/// The first bytes of a PNG file with 65,535 x 65,535 pixels.
constexpr char kHugeImage[] =
    "\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR\0\0\xFF\xFF\0\0\xFF\xFF\x08\x06\0\0\0\xB6\x05\xD9\x50\0\0\0\0IDAT";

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
  self.say(self.forger().written(
               room_pdu::USER_INFO_MSG,
               "user { role: attendee privileges: 0 status: online node_id: " + std::to_string(self.nodeId()) +
                   " user_id: \"mallory\" user_name: \"" + std::string(60'000, 'm') + "\" }"),
           dice);
  room_pdu::Packet word = self.forger().written(room_pdu::PRIVATE_TEXT_MSG, "content: \"hi\"");
  word.set_dst(self.anybody(dice));
  for (int i = 0; i < 25'000; ++i) self.send(word);
}

void undoAndRedo(Hostile& self, Dice& dice) {
  const auto written = [&](room_pdu::RoomPduType type, const std::string& text) {
    return self.forger().written(type, R"(operNodeId: 0 operUserId: "mallory" )" + text);
  };
  self.say(written(room_pdu::UPDATE_BOARD_MSG, R"(operType: 1 boardId: "large" board {
               objectId: "large" ownerNodeId: 0 ownerUserId: "mallory" width: 800 height: 600 })"),
           dice);
  std::string points;
  for (int i = 0; i < 7000; ++i) points += "points { x: " + std::to_string(i % 800) + " y: 1 } ";
  self.say(written(room_pdu::UPDATE_ANNOTATION_MSG,
                   R"(operType: 1 objectId: "large" annotationType: 5 annotationId: "line" annMutlipt {
                      objectBase { objectId: "large" annotationId: "line" ownerNodeId: 0 ownerUserId: "mallory"
                        type: annotation_tool_polyline arrow: none lineWidth: 1 lineColor { a: 255 r: 0 g: 0 b: 0 }
                        fillColor { a: 0 r: 0 g: 0 b: 0 } objectRect { left: 0 right: 0 top: 0 bottom: 0 } } )" +
                       points + "}"),
           dice);
  const auto change = [&](room_pdu::AnnotationType type) {
    const std::string number = std::to_string(static_cast<int>(type));
    return written(room_pdu::UPDATE_ANNOTATION_MSG, R"(operType: 3 objectId: "large" annotationType: )" + number);
  };
  const auto undo = change(room_pdu::annotation_tool_undo), redo = change(room_pdu::annotation_tool_redo);
  for (int i = 0; i < 1000; ++i) {
    self.say(undo, dice);
    self.say(redo, dice);
  }
}

/// One after the other, such floods may add up to much.
template <void (*idea)(Hostile& self, Dice& dice)>
void onlyOnce(Hostile& self, Dice& dice) {
  if (!std::exchange(self.hasFlooded, true)) idea(self, dice);
}

/// What somebody else has said about himself and his devices, he says of himself.
void claim(Hostile& self, Dice& dice) {
  if (const auto claim = self.forger().claimedBy(self.nodeId(), self.others(), dice)) self.say(*claim, dice);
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
    {"floodWithLies", flood<lie, 300>, 3},
    {"floodWithScribbles", flood<scribble, 300>, 3},
    {"repeat", repeat, 3},
    {"chatter", onlyOnce<chatter>, 6},
    {"undoAndRedo", onlyOnce<undoAndRedo>, 6},
    {"leave", leave, 5},
};

bool isScribble(const Step& step) { return step.what == "scribble" || step.what == "floodWithScribbles"; }

Hostile::Hostile(StandInService& service)
    : service_(service), forger_(service.rest().keep("picture.png", std::string(kHugeImage, sizeof(kHugeImage)))) {}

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

void Hostile::send(room_pdu::Packet pdu) {
  pdu.set_src(nodeId_);
  pdu.clear_priority();
  if (isKeptBack(pdu.type())) {
    service_.room("lobby").send(pdu);
  } else {
    client_->send(pdu);
  }
}

}  // namespace wyltest
