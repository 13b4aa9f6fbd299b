#include "wyl/room/roommedia.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/stream/fieldtrials.h"

namespace rtcimp {

using qelv::wyl::ConnectionStatus;

void RoomMedia::connect(const room_pdu::InviteRoomRep1& reply, const std::string& userId,
                        const std::shared_ptr<SignalSession>& signalling, bool isReturn) {
  if (reply.ice_ufrag().empty() || reply.ice_pwd().empty()) {
    WYL_LOG_OF(this, INFO) << "the room has no media server";
    return leave();
  }
  const auto mode = reply.room_info().room_mode();
  const bool isRelayed = mode != room_pdu::p2pfree && mode != room_pdu::p2phost;
  const int type = isRelayed ? StreamSessionManager::mcu : StreamSessionManager::peerToPeer;
  if (type != sessions_.getStreamSessionType()) leave();  // Nobody asks for the other session any more.
  sessions_.setStreamSessionType(type);
  const auto session = sessions_.GetDefaultStreamSession();
  if (!session) return;

  EnableRsFecFieldTrial(reply.fec_suported());
  session->setAutoSubscribeAudio(options_.get<bool>(qelv::wyl::ro_audio_auto_subscribe));
  session->setParams(paramsFrom(reply, userId));
  session->setRemoteICEaddr(signalling->GetConnectedAddr(), signalling->IsProxy());
  session->setSignalSession(signalling);

  const bool dropsReceived = options_.get<bool>(qelv::wyl::ro_drop_received_media);
  const int result = isReturn ? session->reconnect(this, dropsReceived) : session->initlize(this, dropsReceived);
  if (result != WYL_Success) onStateChange(userId, StreamState::failed);
}

StreamSession::Params RoomMedia::paramsFrom(const room_pdu::InviteRoomRep1& reply, const std::string& userId) const {
  bool preferTcp = false;
  host_.getOption(qelv::wyl::eo_media_connect_type, &preferTcp);
  StreamSession::Params params = {
      .userId = userId,
      .nodeId = reply.node_id(),
      .roomid = reply.room_info().room_id(),
      .setup = reply.setup(),
      .iceUfrag = reply.ice_ufrag(),
      .icePwd = reply.ice_pwd(),
      .finger_print = reply.finger_print(),
      .icePriorityProtocol = preferTcp ? "tcp" : "udp",
      .audiocodec = options_.get<std::string>(qelv::wyl::ro_audio_codec),
  };
  for (const ServerConfig::IceServer& server : host_.serverConfig().iceServers) {
    params.iceServers.push_back({server.url, server.username, server.credential});
  }
  return params;
}

void RoomMedia::leave() {
  if (const auto session = sessions_.GetDefaultStreamSession()) session->uninitlize();
  isFirstConnection_ = true;
}

void RoomMedia::HandleCandidateMsg(const room_pdu::CandidateMsg& body) {
  if (const auto session = sessions_.GetDefaultStreamSession()) {
    session->setRemoteICECandidate(body.sdp_mid(), body.sdp_mline_index(), body.candidate());
  }
}

int RoomMedia::refreshNetwork() {
  const auto session = sessions_.GetDefaultStreamSession();
  return session ? session->refreshNetwork() : WYL_Error_Wrong_Status;
}

void RoomMedia::onStateChange(const std::string& /*userId*/, StreamState state) {
  switch (state) {
    case StreamState::connecting:
      return owner_.onConnection(ConnectionStatus::dataconnecting);
    case StreamState::connected:
      isFirstConnection_ = false;
      return owner_.onConnection(ConnectionStatus::dataconnected);
    case StreamState::failed:
    case StreamState::disconnected:
      WYL_LOG_OF(this, INFO) << "stream session connect failed. ,first_join=" << isFirstConnection_;
      if (isFirstConnection_) owner_.onConnection(ConnectionStatus::connectFailed);
      return;
    default:
      return;
  }
}

}  // namespace rtcimp
