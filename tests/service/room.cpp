#include "tests/service/room.h"

#include <algorithm>
#include <ctime>
#include <stdexcept>
#include <utility>

#include "tests/service/devices.h"
#include "tests/service/digest.h"
#include "tests/service/login.h"
#include "tests/service/mediaserver.h"
#include "tests/service/pdu.h"

namespace wyltest {
namespace {

// Results and reasons that clients know.
constexpr int kInvalidRequest = 400;
constexpr int kUnknownToken = 401;
constexpr int kNotPublished = 404;
constexpr int kNoUserId = 407;
constexpr int kWrongPassword = 602;
constexpr int kJoinedAgain = 804;
constexpr int kClosed = 810;

/// Longer lists are sent in parts, which fit into a frame.
constexpr size_t kLongestList = 30000;
constexpr size_t kMostData = 16 << 20;  // Of one participant.

/// A list for one client, in as many PDUs as it takes. An entry that fits into none is left out.
template <typename List>
class ListInParts {
 public:
  ListInParts(ClientSession& client, room_pdu::RoomPduType type, const List& empty)
      : client_(client), type_(type), empty_(empty), list_(empty) {}

  template <typename Entry>
  void add(const Entry& entry, Entry* (List::*addTo)()) {
    const size_t length = entry.ByteSizeLong();
    if (length > 2 * kLongestList) return;
    if (list_.ByteSizeLong() + length > kLongestList) sendRest();
    *(list_.*addTo)() = entry;
  }
  void sendRest() { client_.send(makePdu(type_, std::exchange(list_, empty_))); }

 private:
  ClientSession& client_;
  const room_pdu::RoomPduType type_;
  const List empty_;
  List list_;
};

room_pdu::UserInfo infoFrom(const room_pdu::InviteRoomReq1& request, int nodeId) {
  room_pdu::UserInfo info;
  info.set_user_id(request.user_id());
  info.set_user_name(request.user_name());
  info.set_role(room_pdu::attendee);
  info.set_privileges(0);
  info.set_status(room_pdu::online);
  info.set_user_agent(request.join_info().user_agent());
  info.set_node_id(nodeId);
  info.set_user_data(request.user_data());
  return info;
}

room_pdu::Packet entryFor(const room_pdu::UserInfo& info) {
  room_pdu::UserInfoMsg list;
  *list.add_user() = info;
  return makePdu(room_pdu::USER_INFO_MSG, list);
}

/// `server_kickoff` means whoever receives it, so it is for the user alone.
room_pdu::Packet userMessage(int nodeId, room_pdu::UserMsgOpt how, int reason) {
  room_pdu::UserMsg message;
  message.set_node_id(nodeId);
  message.set_opt(how);
  message.set_reason(reason);
  return makePdu(room_pdu::USER_MSG, message, how == room_pdu::server_kickoff ? 0 : nodeId);
}

}  // namespace

const std::map<int, Room::Handler> Room::kHandlers = {
    {room_pdu::USER_INFO_MSG, &Room::onUserInfo},
    {room_pdu::USER_MSG, &Room::onUserMessage},
    {room_pdu::USER_INDICTION, &Room::sendToOne},
    {room_pdu::UPDATE_USER_DATA_MSG, &Room::onUserData},
    {room_pdu::UPDATE_USER_NAME, &Room::onUserName},
    {room_pdu::PUBLIC_TEXT_MSG, &Room::onPublicText},
    {room_pdu::PRIVATE_TEXT_MSG, &Room::onPrivateText},
    {room_pdu::PUBLIC_DATA, &Room::sendToOthers},
    {room_pdu::PRIVATE_DATA, &Room::sendToOne},
    {room_pdu::ROOM_DATA_INFO, &Room::onRoomData},
    {room_pdu::CLOSE_ROOM_REQ, &Room::onCloseRequest},

    {room_pdu::ADD_WEBCAM_MSG, &Room::onDeviceNotice},
    {room_pdu::REMOVE_WEBCAM_MSG, &Room::onDeviceNotice},
    {room_pdu::UPDATE_WEBCAM_MSG, &Room::onDeviceNotice},
    {room_pdu::ADD_SPEAKER_MSG, &Room::onDeviceNotice},
    {room_pdu::REMOVE_SPEAKER_MSG, &Room::onDeviceNotice},
    {room_pdu::UPDATE_SPEAKER_MSG, &Room::onDeviceNotice},
    {room_pdu::ADD_DESKTOP_MSG, &Room::onDeviceNotice},
    {room_pdu::UPDATE_DESKTOP_MSG, &Room::onDeviceNotice},
    {room_pdu::VIDEO_INDICTION, &Room::sendToOne},
    {room_pdu::AUDIO_INDICTION, &Room::sendToOne},

    {room_pdu::PUB_ROOM_RESOURCE_MSG, &Room::onPublish},
    {room_pdu::UNPUB_ROOM_RESOURCE_MSG, &Room::onUnpublish},
    {room_pdu::SUB_ROOM_RESOURCE_MSG, &Room::onSubscribe},
    {room_pdu::UNSUB_ROOM_RESOURCE_MSG, &Room::onUnsubscribe},
    {room_pdu::MODIFY_RESOURCE_REQ, &Room::onQualityRequest},
    {room_pdu::MODIFY_RESOURCE_REP, &Room::sendToOne},

    {room_pdu::UPDATE_BOARD_MSG, &Room::onBoard},
    {room_pdu::UPDATE_ANNOTATION_MSG, &Room::onBoard},
    {room_pdu::ANNOTATION_MSG, &Room::sendToOne},
};

std::map<std::string, room_pdu::UserInfo> Room::users() const {
  std::map<std::string, room_pdu::UserInfo> users;
  loop_.run([&] {
    for (const auto& [nodeId, user] : users_) users[user.info.user_id()] = user.info;
  });
  return users;
}

void Room::setPassword(const std::string& password) {
  loop_.run([&] { password_ = password; });
}

void Room::refuseParity() {
  loop_.run([&] { hasParity_ = false; });
}

void Room::refuse(int result) {
  loop_.run([&] { refusal_ = result; });
}

void Room::delayJoins(std::chrono::milliseconds time) {
  loop_.run([&] { joinDelay_ = time; });
}

void Room::ignoreJoins(bool ignored) {
  loop_.run([&] { ignoresJoins_ = ignored; });
}

std::vector<room_pdu::RoomResourceInfo> Room::publications() const {
  std::vector<room_pdu::RoomResourceInfo> publications;
  loop_.run([&] { publications = publications_.all(); });
  return publications;
}

void Room::refuseMedia(int result) {
  loop_.run([&] { mediaRefusal_ = result; });
}

void Room::ignoreMedia(bool ignored) {
  loop_.run([&] { ignoresMedia_ = ignored; });
}

void Room::confuseMedia(bool confused) {
  loop_.run([&] { confusesMedia_ = confused; });
}

void Room::send(const room_pdu::Packet& pdu) {
  loop_.run([&] { sendToAll(pdu); });
}

void Room::send(const std::string& userId, const room_pdu::Packet& pdu) {
  loop_.run([&] { get(userId).session->send(pdu); });
}

void Room::wantAnew(const std::string& userId) {
  room_pdu::RejoinRoomMsg message;
  message.set_room_id(id_);
  send(userId, makePdu(room_pdu::REJOIN_ROOM_MSG, message));
}

void Room::remove(const std::string& userId, int reason) {
  loop_.run([&] {
    const User& user = get(userId);
    user.session->send(userMessage(user.info.node_id(), room_pdu::server_kickoff, reason));
    takeOut(user.info.node_id(), room_pdu::kickoff, reason);
  });
}

void Room::close(int reason) {
  loop_.run([&] { end(reason); });
}

Room::Room(std::string id, EventLoop& loop, const ServiceSettings& settings, Login& login, MediaServer& media)
    : id_(std::move(id)), loop_(loop), settings_(settings), login_(login), media_(media), publications_(media) {}

void Room::onJoinRequest(const std::shared_ptr<ClientSession>& session, const room_pdu::InviteRoomReq1& request) {
  if (ignoresJoins_) return;
  if (joinDelay_.count() == 0) return answer(session, request);
  loop_.after(joinDelay_, [this, client = std::weak_ptr(session), request] {
    const auto session = client.lock();
    if (session && session->isConnected()) answer(session, request);
  });
}

void Room::onPdu(const ClientSession& session, room_pdu::Packet pdu) {
  const auto sender = users_.find(session.id());
  if (sender == users_.end()) return;  // Was taken out, and may not know it yet.
  const auto handler = kHandlers.find(pdu.type());
  if (handler == kHandlers.end()) {
    return tell(sender->second.info.user_id() + " sends " + RoomPduType_Name(pdu.type()));
  }
  pdu.set_src(session.id());
  pdu.clear_priority();
  (this->*handler->second)(sender->second, pdu);
}

void Room::onLost(const ClientSession& session) { takeOut(session.id(), room_pdu::timeout, 0); }

void Room::forget() {
  for (const auto& [nodeId, user] : users_) media_.dismiss(nodeId);
  users_.clear();
  data_.clear();
  written_.clear();
  publications_.clear();
  boards_.clear();
}

void Room::answer(const std::shared_ptr<ClientSession>& session, const room_pdu::InviteRoomReq1& request) {
  const int result = resultOf(request);
  if (result == 0) return letIn(session, request);

  room_pdu::InviteRoomRep1 refusal;
  refusal.set_id(0);
  refusal.set_result(result);
  refusal.set_description("refused");
  session->send(makePdu(room_pdu::INVITE_ROOM_REP1, refusal));
  tell(request.user_id() + " is refused with " + std::to_string(result));
}

int Room::resultOf(const room_pdu::InviteRoomReq1& request) const {
  if (refusal_ != 0) return refusal_;
  if (!login_.knows(request.access_tocken())) return kUnknownToken;
  if (request.user_id().empty()) return kNoUserId;
  if (!password_.empty() && request.password() != password_) return kWrongPassword;
  return 0;
}

std::optional<SrtpKeys> Room::keysFor(const room_pdu::InviteRoomReq1& request) const {
  constexpr int kAes = 1, kSm4 = 0x3EE1;
  if (request.is_dtls() || settings_.mediaKey.empty()) return std::nullopt;
  return SrtpKeys{request.crypto_type() == room_pdu::DataCryptoTypeSM4 ? kSm4 : kAes, settings_.mediaKey,
                  settings_.mediaKey};
}

void Room::letIn(const std::shared_ptr<ClientSession>& session, const room_pdu::InviteRoomReq1& request) {
  if (session->room && session->room != this) session->room->takeOut(session->id(), room_pdu::leave, 0);
  session->room = this;
  const User* const former = find(request.user_id());
  if (former && former->session == session) {  // Who asks again has lost the media server.
    publications_.removeUser(session->id());   // The others will hear what takes their place.
    users_.erase(session->id());
  } else if (former) {  // To the others, the user only moves to another node.
    const int nodeId = former->info.node_id();
    former->session->send(userMessage(nodeId, room_pdu::server_kickoff, kJoinedAgain));
    users_.erase(nodeId);
    endMedia(nodeId);
  }

  session->mediaKeys = keysFor(request);
  welcome(*session);
  introduceTo(*session);
  const User& newcomer = users_[session->id()] = {session, infoFrom(request, session->id())};
  sendToOthers(newcomer, entryFor(newcomer.info));
  tell(request.user_id() + " joins");
}

void Room::welcome(ClientSession& newcomer) const {
  room_pdu::InviteRoomRep1 reply;
  reply.set_id(0);
  reply.set_result(0);
  reply.set_room_tocken(login_.grantFiles());
  reply.set_node_id(newcomer.id());
  reply.set_ping_timeout(settings_.pingTimeout.count());
  reply.set_ping_interval(settings_.pingInterval.count());
  reply.set_role(room_pdu::attendee);

  room_pdu::RoomInfo1& room = *reply.mutable_room_info();
  room.set_room_id(id_);
  room.set_topic("Room " + id_);
  room.set_has_pwd(!password_.empty());
  room.set_start_time(std::time(nullptr));
  room.set_room_mode(room_pdu::free);
  room.set_attendee_max(1000);
  room.set_bandwidth(4000);
  room.set_max_audio(16);
  room.set_max_video(16);
  room.set_room_status(room_pdu::open_room);

  const int parityType = hasParity_ ? newcomer.parityType : 0;
  const MediaServer::Invitation media = media_.admit(newcomer.id(), parityType, newcomer.mediaKeys);
  reply.set_ice_ufrag(media.iceUfrag);
  reply.set_ice_pwd(media.icePassword);
  reply.set_finger_print(media.fingerprint);
  reply.set_setup(media.setup);
  reply.set_fec_suported(parityType != 0);
  newcomer.send(makePdu(room_pdu::INVITE_ROOM_REP1, reply));

  for (const std::string& text : media.candidates) {
    room_pdu::CandidateMsg1 candidate;
    candidate.set_candidate(text);
    candidate.set_sdp_mline_index(0);
    candidate.set_sdp_mid("audio");  // The first section of the client's offer, which carries the others, too.
    candidate.set_room_tocken(reply.room_tocken());
    newcomer.send(makePdu(room_pdu::CANDIDATE_MSG1, candidate));
  }
}

void Room::introduceTo(ClientSession& newcomer) const {
  ListInParts users(newcomer, room_pdu::USER_INFO_MSG, room_pdu::UserInfoMsg());
  for (const auto& [nodeId, user] : users_) users.add(user.info, &room_pdu::UserInfoMsg::add_user);
  users.sendRest();

  if (std::vector<room_pdu::RoomResourceInfo> all = publications_.all(); !all.empty()) {
    if (settings_.isGullible) std::ranges::reverse(all);
    room_pdu::RoomResourceInfos list;
    list.set_room_id(id_);
    ListInParts published(newcomer, room_pdu::ROOM_RESOURCE_INFOS, list);
    for (const auto& info : all) published.add(info, &room_pdu::RoomResourceInfos::add_resource_infos);
    published.sendRest();
  }

  for (const auto& [key, datum] : data_) {
    room_pdu::RoomDataInfo data;
    data.set_room_id(id_);
    room_pdu::RoomKV& pair = *data.add_kvs();
    pair.set_key(key);
    pair.set_value(datum.value);
    newcomer.send(makePdu(room_pdu::ROOM_DATA_INFO, data));
  }

  for (const room_pdu::Packet& pdu : boards_.story()) newcomer.send(pdu);
}

void Room::onUserMessage(const User& sender, const room_pdu::Packet& pdu) {
  const auto message = bodyOf<room_pdu::UserMsg>(pdu);
  const bool wasKickedOut = message.opt() == room_pdu::kickoff;
  takeOut(sender.info.node_id(), wasKickedOut ? room_pdu::kickoff : room_pdu::leave, message.reason());
}

void Room::onUserInfo(const User& sender, const room_pdu::Packet& pdu) {
  const auto list = bodyOf<room_pdu::UserInfoMsg>(pdu);
  for (const room_pdu::UserInfo& told : list.user()) {
    const auto user = users_.find(told.node_id());
    if (user == users_.end()) continue;
    user->second.info.set_user_name(told.user_name());  // Clients leave out the rest.
    sendToOthers(sender, entryFor(user->second.info));
  }
}

void Room::onUserName(const User& sender, const room_pdu::Packet& pdu) {
  const auto change = bodyOf<room_pdu::UpdateUserName>(pdu);
  const auto user = users_.find(change.node_id());
  if (user == users_.end()) return;
  user->second.info.set_user_name(change.new_name());
  sendToOthers(sender, pdu);
}

void Room::onUserData(const User& sender, const room_pdu::Packet& pdu) {
  const auto change = bodyOf<room_pdu::UpdateUserDataMsg>(pdu);
  const auto user = users_.find(change.node_id());
  if (user == users_.end()) return;
  user->second.info.set_user_data(change.user_data());
  sendToOthers(sender, pdu);
}

void Room::onPublicText(const User& sender, const room_pdu::Packet& pdu) {
  tell(sender.info.user_id() + " says: " + bodyOf<room_pdu::TextMsg>(pdu).content());
  sendToOthers(sender, pdu);
}

void Room::onPrivateText(const User& sender, const room_pdu::Packet& pdu) {
  const auto addressee = users_.find(pdu.dst());
  if (addressee == users_.end()) return;
  tell(sender.info.user_id() + " says to " + addressee->second.info.user_id() + ": " +
       bodyOf<room_pdu::TextMsg>(pdu).content());
  sendToOne(sender, pdu);
}

void Room::onRoomData(const User& sender, const room_pdu::Packet& pdu) {
  const auto data = bodyOf<room_pdu::RoomDataInfo>(pdu);
  const std::string& writer = sender.info.user_id();
  if (written_[writer] + pdu.body().size() > kMostData) return;
  for (const room_pdu::RoomKV& pair : data.kvs()) {
    Datum& datum = data_[pair.key()];
    if (!datum.writer.empty()) written_[datum.writer] -= pair.key().size() + datum.value.size();
    datum = {pair.value(), writer};
    written_[writer] += pair.key().size() + datum.value.size();
  }
  sendToAll(pdu);
}

void Room::onCloseRequest(const User& sender, const room_pdu::Packet& pdu) {
  room_pdu::CloseRoomRep reply;
  reply.set_id(bodyOf<room_pdu::CloseRoomReq>(pdu).id());
  reply.set_result(0);
  sender.session->send(makePdu(room_pdu::CLOSE_ROOM_REP, reply));
  end(kClosed);
}

void Room::onDeviceNotice(const User& sender, const room_pdu::Packet& pdu) {
  if (applyDeviceNotice(pdu, users_.at(sender.info.node_id()).info)) return sendToOthers(sender, pdu);
  tell(sender.info.user_id() + " sends a notice about somebody else's device");
}

void Room::onPublish(const User& sender, const room_pdu::Packet& pdu) {
  if (ignoresMedia_) return;
  const auto request = bodyOf<room_pdu::PubRoomResourceMsg>(pdu);
  const room_pdu::RoomResourceInfo& info = request.info();
  const bool isOwn = info.owner_id() == sender.info.node_id();
  const bool isBelieved = isOwn && (settings_.isGullible || !publications_.isTaken(info));
  const bool isRefused = !isBelieved || publications_.isTooMuch(info);
  const int result = mediaRefusal_ ? mediaRefusal_ : isRefused ? kInvalidRequest : 0;

  room_pdu::PubRoomResourceMsgRep reply;
  reply.set_id(request.id());
  reply.set_result(result);
  reply.set_description(result ? "refused" : "");
  answerAboutMedia(sender, makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG_REP, reply));
  tell(sender.info.user_id() + (result ? " may not publish " : " publishes ") + info.resource_id());
  if (result != 0) return;

  if (const room_pdu::RoomResourceInfo* const former = publications_.find(info)) {
    if (former->SerializePartialAsString() == info.SerializePartialAsString()) return;  // The request came twice.
    announceEnd(*publications_.remove(info));  // The client has a new media connection, and its streams new SSRCs.
  }
  publications_.add(info);
  sendToAll(pdu);
}

void Room::onUnpublish(const User& sender, const room_pdu::Packet& pdu) {
  const auto request = bodyOf<room_pdu::UnpubRoomResourceMsg>(pdu);
  if (request.info().owner_id() != sender.info.node_id() || !publications_.remove(request.info())) return;
  tell(sender.info.user_id() + " ends " + request.info().resource_id());
  sendToOthers(sender, pdu);
}

void Room::onSubscribe(const User& sender, const room_pdu::Packet& pdu) {
  if (ignoresMedia_) return;
  const auto request = bodyOf<room_pdu::SubRoomResourceMsg>(pdu);
  int result = mediaRefusal_;
  if (result == 0 && !publications_.watch(sender.info.node_id(), request.info(), request.video_level())) {
    result = kNotPublished;
  }
  room_pdu::SubRoomResourceMsgRep reply;
  reply.set_id(request.id());
  reply.set_result(result);
  answerAboutMedia(sender, makePdu(room_pdu::SUB_ROOM_RESOURCE_MSG_REP, reply));
  tell(sender.info.user_id() + (result ? " may not watch " : " watches ") + request.info().resource_id());
  if (result == 0) tellOwner(request.info());
}

void Room::answerAboutMedia(const User& sender, const room_pdu::Packet& answer) {
  if (!confusesMedia_) return sender.session->send(answer);
  for (int times = 2; times > 0; --times) {
    lastDelay_ = (lastDelay_ + 370) % 1000;
    loop_.after(std::chrono::milliseconds(lastDelay_), [client = std::weak_ptr(sender.session), answer] {
      if (const auto session = client.lock()) session->send(answer);
    });
  }
}

void Room::onUnsubscribe(const User& sender, const room_pdu::Packet& pdu) {
  const auto request = bodyOf<room_pdu::UnsubRoomResourceMsg>(pdu);
  publications_.stopWatching(sender.info.node_id(), request.info());
  tellOwner(request.info());
}

void Room::onQualityRequest(const User& sender, const room_pdu::Packet& pdu) {
  const auto request = bodyOf<room_pdu::ModifyResourceReq>(pdu);
  const room_pdu::RoomResourceInfo* const publication = publications_.find(request.info());
  if (!publication) return;
  const int viewer = sender.info.node_id(), quality = request.video_level();
  if (Publications::sizesOf(*publication) > 1) {
    publications_.watch(viewer, request.info(), quality);
  } else {
    publications_.wish(viewer, request.info(), quality);
  }
  tellOwner(request.info());
}

void Room::onBoard(const User& sender, const room_pdu::Packet& pdu) {
  boards_.add(pdu, sender.info.user_id());
  sendToOthers(sender, pdu);
}

void Room::sendToAll(const room_pdu::Packet& pdu) const {
  for (const auto& [nodeId, user] : users_) user.session->send(pdu);
}

void Room::sendToOthers(const User& sender, const room_pdu::Packet& pdu) {
  for (const auto& [nodeId, user] : users_) {
    if (&user != &sender) user.session->send(pdu);
  }
}

void Room::sendToOne(const User&, const room_pdu::Packet& pdu) {
  const auto addressee = users_.find(pdu.dst());
  if (addressee != users_.end()) addressee->second.session->send(pdu);
}

void Room::tellOwner(const room_pdu::RoomResourceInfo& sameDevice) {
  const room_pdu::RoomResourceInfo* const publication = publications_.find(sameDevice);
  if (!publication) return;
  const auto owner = users_.find(publication->owner_id());
  if (owner == users_.end()) return;
  if (Publications::sizesOf(*publication) < 2) {
    const std::optional<int> wish = publications_.newWish(*publication);
    if (!wish) return;
    room_pdu::ModifyResourceReq request;
    request.set_id(publication->resource_id());
    *request.mutable_info() = *publication;
    request.set_video_level(*wish);
    return owner->second.session->send(makePdu(room_pdu::MODIFY_RESOURCE_REQ, request));
  }

  const int inUse = publications_.sizesInUse(sameDevice);
  const auto statusOf = [&](int size) {
    return size < inUse ? room_pdu::StreamActiveStatusActive : room_pdu::StreamActiveStatusUnActive;
  };
  room_pdu::UserStreamActive message;
  message.set_id(0);
  message.set_room_id(id_);
  message.set_user_id(owner->second.info.user_id());
  message.set_resource_id(publication->resource_id());
  message.set_active_base(statusOf(0));
  message.set_active_ass1(statusOf(1));
  message.set_active_ass2(statusOf(2));
  owner->second.session->send(makePdu(room_pdu::USER_STREAM_ACTIVE, message));
}

void Room::announceEnd(const room_pdu::RoomResourceInfo& publication) const {
  room_pdu::UnpubRoomResourceMsg message;
  *message.mutable_info() = publication;
  const room_pdu::Packet pdu = makePdu(room_pdu::UNPUB_ROOM_RESOURCE_MSG, message);
  for (const auto& [nodeId, user] : users_) {
    if (nodeId != publication.owner_id()) user.session->send(pdu);
  }
}

void Room::endMedia(int nodeId) {
  for (const room_pdu::RoomResourceInfo& watched : publications_.watchedBy(nodeId)) {
    publications_.stopWatching(nodeId, watched);
    tellOwner(watched);
  }
  for (const room_pdu::RoomResourceInfo& publication : publications_.removeUser(nodeId)) announceEnd(publication);
  media_.dismiss(nodeId);
}

void Room::takeOut(int nodeId, room_pdu::UserMsgOpt how, int reason) {
  const auto user = users_.extract(nodeId);
  if (user.empty()) return;
  sendToAll(userMessage(nodeId, how, reason));
  endMedia(nodeId);
  tell(user.mapped().info.user_id() + " is gone: " + room_pdu::UserMsgOpt_Name(how));
}

void Room::end(int reason) {
  room_pdu::CloseRoomMsg message;
  message.set_room_id(id_);
  message.set_reason(reason);
  sendToAll(makePdu(room_pdu::CLOSE_ROOM_MSG, message));
  forget();
  tell("is closed");
}

const Room::User* Room::find(const std::string& userId) const {
  for (const auto& [nodeId, user] : users_) {
    if (user.info.user_id() == userId) return &user;
  }
  return nullptr;
}

const Room::User& Room::get(const std::string& userId) const {
  const User* const user = find(userId);
  if (!user) throw std::logic_error(userId + " is not in room " + id_);
  return *user;
}

void Room::tell(std::string event) const {
  if (!settings_.tell) return;
  const auto breaksLines = [](unsigned char byte) { return byte < ' '; };
  std::replace_if(event.begin(), event.end(), breaksLines, ' ');
  settings_.tell("room " + id_ + ": " + event);
}

}  // namespace wyltest
