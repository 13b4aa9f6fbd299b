#include "wyl/room/roomimp.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/room/roommanager.h"
#include "wyl/wylcommon/addresstext.h"
#include "wyl/wylcommon/inputcheck.h"
#include "wyl/wylcommon/pduconvert.h"

namespace rtcimp {

using qelv::wyl::ConnectionStatus;
using qelv::wyl::OutgoingInviteType;
using qelv::wyl::RoomInfo;
using qelv::wyl::User;

namespace {

constexpr webrtc::TimeDelta kTimeToReturn = webrtc::TimeDelta::Seconds(30);

/// As the service takes users: without blanks around, and never without a name.
User tidied(User user) {
  TrimString(user.userId);
  TrimString(user.userName);
  if (user.userName.empty()) user.userName = user.userId;
  return user;
}

}  // namespace

RoomImp::RoomImp(RoomManager& manager, RoomHost& host, const std::string& roomId, const std::string& userId,
                 rtc::Thread* workThread, rtc::Thread* signalThread)
    : RoomPart(static_cast<RoomServices&>(*this), workThread, signalThread),
      manager_(manager),
      host_(host),
      roomId_(roomId),
      userId_(userId),
      realRoomId_(roomId),
      users_(*this, *this),
      chat_(*this),
      media_(host, options_, *this),
      entry_(host, options_, visitor_, *this) {
  WYL_LOG_OF(this, INFO) << "room construction: roomId=" << roomId << ",userId=" << userId;
  handle(room_pdu::ROOM_DATA_INFO, From::anybody, &RoomImp::HandleRoomDataInfo);
  handle(room_pdu::CLOSE_ROOM_REP, From::service, &RoomImp::HandleCloseRoomResponse);
  handle(room_pdu::CLOSE_ROOM_MSG, From::service, &RoomImp::HandleCloseFromServer);
  handle(room_pdu::REJOIN_ROOM_MSG, From::service, &RoomImp::HandleRejoinFromServer);
  handle(room_pdu::PUBLIC_DATA, From::participant, &RoomImp::HandlePublicData);
  handle(room_pdu::PRIVATE_DATA, From::participant, &RoomImp::HandlePrivateData);
  handle(room_pdu::OUTGOING_INVITE_STATUS_NOTIFY, From::service, &RoomImp::HandleOutgoingInviteStatusNotify);
  handle(room_pdu::CANDIDATE_MSG1, From::service, &RoomImp::HandleCandidateMsg);
  handle(room_pdu::STREAM_KEEP_ALIVE_TIMEOUT_NOTIFY, From::service, &RoomImp::HandleStreamTimeOut);
}

void RoomImp::release() {
  leave(0);
  users_.setListener(nullptr);
  chat_.setListener(nullptr);
  setListener(nullptr);
  onWorkThread([this] {
    // When called from within a callback, that one may go on using the room: it is destroyed after it has returned.
    getSignalThread()->PostTask([workThread = getWorkThread(), room = manager_.closeRoom(this)]() mutable {
      workThread->PostTask([room = std::move(room)] {});
    });
  });
}

int RoomImp::setListener(IListener* listener) {
  replaceListener(listener);
  return WYL_Success;
}

int RoomImp::setMultiDeviceManager(qelv::wyl::MultiDeviceManager* manager) {
  onWorkThread([&] { deviceManager_ = manager; });
  return WYL_Success;
}

int RoomImp::join(const User& user, const std::string& password, JoinCallback callback, const std::string& token) {
  return onWorkThread([&]() -> int {
    const User self = tidied(user);
    WYL_LOG_OF(this, INFO) << "stats time join begin... roomId=" << roomId_ << ",userName=" << self.userName
                           << ",userId=" << self.userId << ",userAgent=" << self.userAgent;

    if (!host_.isWorking()) return WYL_Error_Not_Initialized;
    if (int result = UserIdIsInvalid(self.userId)) return result;
    if (entry_.isEntering()) {
      WYL_LOG_OF(this, INFO) << "room is joining, wait several minutes.";
      return WYL_Success;
    }
    joinCallback_ = std::move(callback);
    if (entry_.isInside()) {
      deliverJoinResult(WYL_Success);
      return WYL_Success;
    }
    if (!token.empty()) host_.restClient().setToken(token);
    host_.setUserInfo(self);
    userId_ = self.userId;
    visitor_ = {self, password};
    users_.SetSelf(self);
    enter();
    return WYL_Success;
  });
}

void RoomImp::enter() {
  media_.leave();
  isRemovalTold_ = false;
  entry_.enter(realRoomId_);
}

int RoomImp::reJoin() {
  return onWorkThread([this]() -> int {
    if (visitor_.user.userId.empty()) {
      WYL_LOG_OF(this, WARNING) << "please call join method instead of rejoin.";
      return WYL_Error_Wrong_Status;
    }
    if (entry_.isConnected()) {
      deliverJoinResult(WYL_Success);
    } else {
      enter();
    }
    return WYL_Success;
  });
}

int RoomImp::leave(int reason) {
  return onWorkThread([&]() -> int {
    WYL_LOG_OF(this, INFO) << "roomId=" << roomId_ << ",real roomid=" << realRoomId_ << ",reason=" << reason;
    if (entry_.isInside()) {
      room_pdu::UserMsg message = ownUserMsg(room_pdu::leave, 0);
      message.set_opt_node_id(message.node_id());
      SendData(room_pdu::USER_MSG, kServer, message);
    }
    media_.leave();
    entry_.leave();
    UnInit();
    users_.UnInit();
    chat_.UnInit();
    devices_.Clear();
    appData_.clear();
    options_.setOption(qelv::wyl::ro_custom_server_address, std::string());
    joinResults_.cancelAll();
    joinCallback_ = nullptr;
    return WYL_Success;
  });
}

int RoomImp::close() {
  return inWorkingRoom([this] {
    WYL_LOG_OF(this, INFO) << "roomId=" << roomId_ << ",realyroomid = " << realRoomId_ << " , closed by user "
                           << getSelfUser().userName;
    room_pdu::CloseRoomReq request;
    request.set_node_id(static_cast<int32_t>(getSelfUser().nodeId));
    request.set_room_id(realRoomId_);
    return SendData(room_pdu::CLOSE_ROOM_REQ, kServer, request);
  });
}

int RoomImp::reConnect() {
  return onWorkThread([this] {
    const int result = media_.refreshNetwork();
    return entry_.isConnected() ? entry_.reconnect() : result;
  });
}

bool RoomImp::isWorking() {
  return onWorkThread([this] { return entry_.isConnected(); });
}

int RoomImp::isRoomWorking() const {
  if (entry_.isConnected()) return WYL_Success;
  WYL_LOG_OF(this, INFO) << "Room is not join completed.";
  return WYL_Error_Wrong_Status;
}

room_pdu::UserMsg RoomImp::ownUserMsg(room_pdu::UserMsgOpt how, int reason) const {
  room_pdu::UserMsg message;
  message.set_node_id(static_cast<int32_t>(getSelfUser().nodeId));
  message.set_opt(how);
  message.set_reason(reason);
  return message;
}

int RoomImp::kickoutUser(int reason, const std::string& userId) {
  return inWorkingRoom([&]() -> int {
    if (int result = InputStringArgValid(userId)) return result;
    std::string id = userId;
    const User& user = findUser(TrimString(id));
    if (user.userId.empty()) return WYL_Error_Invalid_Arg;
    WYL_LOG_OF(this, INFO) << "reason=" << reason << ",userId=" << id;

    room_pdu::UserMsg removal = ownUserMsg(room_pdu::kickoff, reason);
    removal.set_opt_node_id(removal.node_id());
    room_pdu::UserIndiction message;
    message.set_operator_id(removal.node_id());
    message.set_type(room_pdu::USER_MSG);
    message.set_body(toBytes(removal));
    return SendData(room_pdu::USER_INDICTION, user.nodeId, message);
  });
}

int RoomImp::updateRoomStatus(qelv::wyl::RoomStatus status) {
  return inWorkingRoom([&] {
    WYL_LOG_OF(this, INFO) << "status" << toString(status);
    return WYL_Error_Not_Implemented;
  });
}

RoomInfo RoomImp::getRoomInfo() {
  return onWorkThread([this] { return info_; });
}

int RoomImp::sendPublicData(const char* data, uint32_t length) {
  return inWorkingRoom([&]() -> int {
    if (int result = InputPointArgValid(data, static_cast<int32_t>(length != 0))) return result;
    room_pdu::DATA message;
    message.set_content(data, length);
    return SendData(room_pdu::PUBLIC_DATA, kServer, message);
  });
}

int RoomImp::sendPrivateData(const char* data, uint32_t length, const std::string& userId) {
  return inWorkingRoom([&]() -> int {
    if (int result = InputPointArgValid(data, static_cast<int32_t>(length != 0))) return result;
    if (int result = InputStringArgValid(userId)) return result;
    const User& user = findUser(userId);
    if (user.userId.empty()) return WYL_Error_Not_Found;
    room_pdu::DATA message;
    message.set_content(data, length);
    return SendData(room_pdu::PRIVATE_DATA, user.nodeId, message);
  });
}

std::string RoomImp::getAppData(const std::string& key) {
  return onWorkThread([&]() -> std::string {
    std::string name = key;
    const auto found = appData_.find(TrimString(name));
    if (found != appData_.end()) return found->second;
    WYL_LOG_OF(this, INFO) << "Not found appdata by key=" << name;
    return "";
  });
}

int RoomImp::updateAppData(const std::string& key, const std::string& value) {
  return inWorkingRoom([&]() -> int {
    if (int result = InputStringArgValid(key)) return result;
    std::string name = key, text = value;
    TrimString(name);
    TrimString(text);
    room_pdu::RoomDataInfo message;
    message.set_room_id(realRoomId_);
    room_pdu::RoomKV* const pair = message.add_kvs();
    pair->set_key(name);
    pair->set_value(text);
    const int result = SendData(room_pdu::ROOM_DATA_INFO, kServer, message);
    if (result == WYL_Success) appData_[name] = text;
    return result;
  });
}

int RoomImp::enableStats(bool enable) {
  onWorkThread([&] { isStatsEnabled_ = enable; });
  return WYL_Success;
}

int RoomImp::setOption(int option, const void* value) {
  return onWorkThread([&] {
    const int result = options_.setOption(option, value);
    entry_.applyReconnectOptions();
    return result;
  });
}

int RoomImp::setOption(int option, const std::string& text) {
  return onWorkThread([&] {
    const int result = options_.setOption(option, text);
    entry_.applyReconnectOptions();
    return result;
  });
}

int RoomImp::getOption(int option, void* value) {
  return onWorkThread([&] { return options_.getOption(option, value); });
}

std::string RoomImp::getOption(int option) {
  return onWorkThread([&] { return options_.getOption(option); });
}

bool RoomImp::isOf(const std::string& roomId, const std::string& userId) const {
  return roomId == roomId_ && (userId.empty() || userId == userId_);
}

int RoomImp::SendData(room_pdu::RoomPduType type, uint32_t toNodeId, const google::protobuf::MessageLite& body) {
  return entry_.send(
      packPacket(type, static_cast<int32_t>(getSelfUser().nodeId), static_cast<int32_t>(toNodeId), toBytes(body)));
}

void RoomImp::onEntered(const room_pdu::InviteRoomRep1& reply, bool isReturn) {
  RoomInfoFromInvite(info_, reply.room_info());
  if (!info_.roomId.empty()) realRoomId_ = info_.roomId;
  users_.SetSelfNodeId(static_cast<uint32_t>(reply.node_id()));
  if (!isReturn) deliverJoinResult(WYL_Success);
  users_.onJoined();
  media_.connect(reply, getSelfUser().userId, entry_.session(), isReturn);
}

void RoomImp::deliverJoinResult(int result) {
  WYL_LOG_OF(this, INFO) << "roomId=" << roomId_ << ",realroomid=" << realRoomId_ << ",result=" << result;
  if (!joinCallback_) return notify(&IListener::onJoinResult, result);
  joinResults_.post(getSignalThread(), [callback = std::exchange(joinCallback_, nullptr), roomId = realRoomId_,
                                        result] { callback(roomId, result); });
}

void RoomImp::onConnection(ConnectionStatus status) {
  WYL_LOG_OF(this, INFO) << "connect state = " << toString(status);
  if (status == ConnectionStatus::connectFailed && !entry_.isInside()) media_.leave();
  notify(&IListener::onConnectionStatus, status);
}

void RoomImp::onEntering() {
  visitor_.user = getSelfUser();  // With the name and the data of today.
  users_.BackUsersForReconnect(kTimeToReturn);
}

void RoomImp::onPdu(const room_pdu::Packet& pdu) {
  if (DispatchData(pdu) || users_.DispatchData(pdu) || chat_.DispatchData(pdu)) return;
  WYL_LOG_OF(this, INFO) << "nobody takes " << RoomPduType_Name(pdu.type());
}

void RoomImp::HandleRoomDataInfo(const room_pdu::RoomDataInfo& body) {
  for (const room_pdu::RoomKV& pair : body.kvs()) {
    appData_[pair.key()] = pair.value();
    notify(&IListener::onAppDataNotify, pair.key(), pair.value());
  }
}

void RoomImp::HandleCloseRoomResponse(const room_pdu::CloseRoomRep& body) {
  if (body.has_result() && body.result() == WYL_Success) return tellRemoval(WYL_Error_Room_closed, "");
  WYL_LOG_OF(this, WARNING) << "not closed. result=" << body.result() << ",errMsg=" << body.description();
}

void RoomImp::HandleCloseFromServer(const room_pdu::CloseRoomMsg& body) {
  if (body.room_id() == realRoomId_) return tellRemoval(body.reason(), "");
  WYL_LOG_OF(this, ERROR) << "Receive a closeroommsg, but it's not mine. the msg.room_id=" << body.room_id()
                          << ",my room_id=" << roomId_ << ",real roomid = " << realRoomId_;
}

void RoomImp::tellData(DataCallback callback, const room_pdu::DATA& body, const User& sender) {
  notify([callback, data = body.content(), from = sender.userId](IListener& listener) {
    (listener.*callback)(data.data(), static_cast<uint32_t>(data.size()), from);
  });
}

void RoomImp::HandleOutgoingInviteStatusNotify(const room_pdu::OutgoingInviteStatusNotify& body) {
  if (!body.IsInitialized()) return;
  realRoomId_ = body.room_id();
  notify(&IListener::onOutgoingInviteStatusNotify, static_cast<OutgoingInviteType>(body.type()), body.room_id(),
         body.sip_addr(), body.status(), body.msg());
}

void RoomImp::HandleStreamTimeOut(const room_pdu::StreamKeepAliveTimeoutNotify& body) {
  const User& owner = findUserByNodeId(static_cast<uint32_t>(body.onwer_id()));
  notify(&IListener::onStreamKeepAliveTimeoutNotify, owner.userId, owner.userName, body.media_type(),
         body.resource_id(), static_cast<int>(body.ssrc()));
}

void RoomImp::KickoutByServer(int reason, const std::string& fromUserId) { tellRemoval(reason, fromUserId); }

void RoomImp::KickoutByOthers(int reason, const std::string& fromUserId) {
  SendData(room_pdu::USER_MSG, kServer, ownUserMsg(room_pdu::kickoff, 0));
  tellRemoval(reason, fromUserId);
}

/// A closed room says so more than once, and the application leaves when it hears it.
void RoomImp::tellRemoval(int reason, const std::string& fromUserId) {
  entry_.stayOut();
  if (std::exchange(isRemovalTold_, true)) return;
  WYL_LOG_OF(this, INFO) << "result=" << reason << ",fromId=" << fromUserId;
  notify(&IListener::onLeaveIndication, reason, fromUserId);
}

}  // namespace rtcimp

namespace qelv::wyl {

IMChat* IMChat::getChat(IRoom* room) { return room ? static_cast<rtcimp::RoomImp*>(room)->getChat() : nullptr; }

IMUserManager* IMUserManager::getUserManager(IRoom* room) {
  return room ? static_cast<rtcimp::RoomImp*>(room)->getUsers() : nullptr;
}

}  // namespace qelv::wyl
