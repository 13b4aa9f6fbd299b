#include "wyl/wylbase/peerconnection/mcustreamsession.h"

#include <utility>

#include "absl/strings/ascii.h"
#include "pc/ice_server_parsing.h"
#include "pc/session_description.h"
#include "wyl/log/log.h"
#include "wyl/stream/peerfactory.h"
#include "wyl/wylbase/peerconnection/descriptionobserver.h"
#include "wyl/wylbase/peerconnection/mediaconfiguration.h"
#include "wyl/wylbase/peerconnection/remoteanswer.h"
#include "wyl/wylbase/peerconnection/sdp.h"

namespace rtcimp {
namespace {

using webrtc::PeerConnectionInterface;

constexpr webrtc::TimeDelta kTimeToConnect = webrtc::TimeDelta::Seconds(20);
constexpr int kConnectionTimeout = 1;  // A timer.

StreamState toStreamState(PeerConnectionInterface::IceConnectionState state) {
  switch (state) {
    case PeerConnectionInterface::kIceConnectionChecking:
      return StreamState::connecting;
    case PeerConnectionInterface::kIceConnectionConnected:
    case PeerConnectionInterface::kIceConnectionCompleted:
      return StreamState::connected;
    case PeerConnectionInterface::kIceConnectionFailed:
      return StreamState::failed;
    case PeerConnectionInterface::kIceConnectionDisconnected:
      return StreamState::disconnected;
    case PeerConnectionInterface::kIceConnectionClosed:
      return StreamState::closed;
    default:
      return StreamState::none;
  }
}

/// A single entry that the engine cannot use would make it refuse the whole connection.
PeerConnectionInterface::IceServers usable(const std::vector<StreamSession::IceServer>& servers) {
  PeerConnectionInterface::IceServers entries;
  for (const StreamSession::IceServer& server : servers) {
    PeerConnectionInterface::IceServer entry;
    entry.urls = {server.uri};
    entry.username = server.username;
    entry.password = server.password;
    cricket::ServerAddresses stun;
    std::vector<cricket::RelayServerConfig> turn;
    const webrtc::RTCError error = webrtc::ParseIceServersOrError({entry}, &stun, &turn);
    if (error.ok()) {
      entries.push_back(entry);
    } else {
      WYL_LOG(WARNING) << server.uri << " is left out: " << error.message();
    }
  }
  return entries;
}

int resultOf(StreamOptSetSessionDescriptionObserver& observer) {
  if (observer.CheckSetDescSuccess()) return WYL_Success;
  WYL_LOG(ERROR) << "refused: " << observer.GetError();
  return WYL_Failture;
}

}  // namespace

int McuStreamSession::setParams(const Params& params) {
  params_ = params;
  for (std::string* const name : {&params_.icePriorityProtocol, &params_.audiocodec}) absl::AsciiStrToLower(name);
  WYL_LOG_OF(this, INFO) << "finger_print =" << params.finger_print << ",iceUfrag =" << params.iceUfrag
                         << ",id =" << params.userId << ",setup =" << params.setup
                         << ",icePriorityProtocol =" << params.icePriorityProtocol
                         << ",audiocodec =" << params.audiocodec << ",roomid=" << params.roomid;
  return WYL_Success;
}

int McuStreamSession::setVideoCodec(const std::string& codec) {
  videoCodec_ = absl::AsciiStrToLower(codec);
  return WYL_Success;
}

int McuStreamSession::setAutoSubscribeAudio(bool enable) {
  autoSubscribeAudio_ = enable;
  return WYL_Success;
}

int McuStreamSession::initlize(ConnectionSink* sink, bool dropRecvMedia) {
  return isInitialized_ ? WYL_Error_Already_Initialized : reconnect(sink, dropRecvMedia);
}

int McuStreamSession::reconnect(ConnectionSink* sink, bool dropRecvMedia) {
  WYL_LOG_OF(this, INFO) << "dropRecvMedia=" << dropRecvMedia;
  closeConnect();
  sinks_.connection = sink;
  localIceUfrag_ = params_.iceUfrag;
  const int result = connect();
  isInitialized_ = result == WYL_Success;
  if (!isInitialized_) closeConnect();
  return result;
}

int McuStreamSession::connect() {
  PeerConnectionInterface::RTCConfiguration configuration = mediaConfiguration();
  configuration.servers = usable(params_.iceServers);
  peerConnection_ = StreamFactoryAdatper::CreatePeerConnection(configuration, this);
  if (!peerConnection_) {
    WYL_LOG_OF(this, ERROR) << "CreatePeerConnection faild. connection is null";
    return WYL_Failture;
  }
  if (int result = SetLocalSdp(/*restartIce=*/false)) return result;
  std::string answer = disableCandidate(getLocalOfferSdp());
  if (protocol_ == "tcp") answer = removeUnsupportedVideoCodecs(answer);  // There are no losses to repair.
  if (int result = SetRemoteSdp(answer)) return result;

  waitForConnection();
  candidates_.open([this](RemoteCandidates::Candidate candidate) {
    peerConnection_->AddIceCandidate(std::move(candidate), [](const webrtc::RTCError& error) {
      if (!error.ok()) WYL_LOG(WARNING) << "Failed to apply the received candidate: " << error.message();
    });
  });
  return WYL_Success;
}

int McuStreamSession::refreshNetwork() {
  return peerConnection_ ? ExchangeSdp(/*restartIce=*/true) : WYL_Error_Wrong_Status;
}

int McuStreamSession::ExchangeSdp(bool restartIce) {
  std::string answer;
  peerConnection_->remote_description()->ToString(&answer);
  if (int result = SetLocalSdp(restartIce)) return result;
  return SetRemoteSdp(answer);
}

int McuStreamSession::SetLocalSdp(bool restartIce) {
  const auto observer = StreamOptCreateSessionDescriptionObserver::Create();
  peerConnection_->CreateOffer(observer.get(), offerOptions(restartIce));
  Description offer = observer->GetDescription();
  if (!offer) {
    WYL_LOG_OF(this, ERROR) << "create SessionDescription  failed! error: " << observer->GetError();
    return WYL_Failture;
  }
  if (restartIce) localIceUfrag_ = offer->description()->transport_infos().front().description.ice_ufrag;
  return SetLocalDesc(std::move(offer));
}

int McuStreamSession::SetLocalDesc(Description offer) {
  preferCodecs(*offer);
  setHeaderExtensionIds(*offer);
  setIceCredentials(*offer, localIceUfrag_, params_.icePwd);

  const auto observer = StreamOptSetSessionDescriptionObserver::Create();
  peerConnection_->SetLocalDescription(observer.get(), offer.release());
  return resultOf(*observer);
}

int McuStreamSession::SetRemoteSdp(const std::string& answer) {
  webrtc::SdpParseError error;
  Description description = webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, answer, &error);
  if (description) return SetRemoteDesc(std::move(description));
  WYL_LOG_OF(this, ERROR) << "CreateSessionDescription failed,description: " << error.description;
  return WYL_Failture;
}

int McuStreamSession::SetRemoteDesc(Description answer) {
  preferCodecs(*answer);
  setIceCredentials(*answer, params_.iceUfrag, params_.icePwd);
  setDtlsSetup(*answer, params_.setup);
  if (!setDtlsFingerprint(*answer, params_.finger_print)) return WYL_Failture;

  const auto observer = StreamOptSetSessionDescriptionObserver::Create();
  peerConnection_->SetRemoteDescription(observer.get(), answer.release());
  return resultOf(*observer);
}

void McuStreamSession::preferCodecs(webrtc::SessionDescriptionInterface& description) const {
  preferredVideoCodec(description, videoCodec_);
  preferredAudioCodec(description, params_.audiocodec);
}

void McuStreamSession::OnIceConnectionChange(IceState state) {
  if (state == PeerConnectionInterface::kIceConnectionClosed) return;  // By ourselves.
  tasks_.post(thread_, [this, state] { HandleIceStateChange(state); });
}

void McuStreamSession::HandleIceStateChange(IceState state) {
  const StreamState reached = toStreamState(state);
  WYL_LOG_OF(this, INFO) << "IceState=" << state;
  if (reached == StreamState::failed || reached == StreamState::disconnected) return tryAgain();
  if (reached == StreamState::connected) tasks_.cancel(kConnectionTimeout);
  tell(reached);
}

/// Looks for another way to the server, with the keys that both have.
void McuStreamSession::tryAgain() {
  waitForConnection();
  refreshNetwork();
  tell(StreamState::disconnected);
}

/// The engine tells of a failure once, and not of those that follow.
void McuStreamSession::waitForConnection() {
  tasks_.cancel(kConnectionTimeout);
  tasks_.postDelayed(kConnectionTimeout, thread_, kTimeToConnect, [this] {
    WYL_LOG_OF(this, WARNING) << "no connection to the media server within " << kTimeToConnect.seconds() << " s";
    tryAgain();
  });
}

void McuStreamSession::tell(StreamState state) {
  if (std::exchange(state_, state) == state || !sinks_.connection) return;
  sinks_.connection->onStateChange(params_.userId, state);
}

int McuStreamSession::closeConnect() {
  candidates_.close();
  if (peerConnection_) peerConnection_->Close();
  peerConnection_ = nullptr;
  tasks_.cancelAll();
  state_ = StreamState::none;
  return WYL_Success;
}

int McuStreamSession::uninitlize() {
  closeConnect();
  candidates_.forget();
  setSignalSession(nullptr);
  sinks_ = {};
  isInitialized_ = false;
  return WYL_Success;
}

int McuStreamSession::setSignalSession(std::shared_ptr<SignalSession> session) {
  signalSession_ = std::move(session);
  return WYL_Success;
}

int McuStreamSession::sendPdu(int type, int priority, int src, int dst, const std::string& body) {
  if (!signalSession_) return WYL_Error_Network_Failure;
  if (src < 0 || dst < 0 || body.empty()) return WYL_Error_Invalid_Arg;
  return signalSession_->Send(packPacket(static_cast<room_pdu::RoomPduType>(type), src, dst, body, priority));
}

int McuStreamSession::setRemoteICEaddr(const std::string& addr, bool udpBlocked) {
  WYL_LOG_OF(this, INFO) << "resolvedaddr=" << addr << ", udpBlocked=" << udpBlocked;
  protocol_ = udpBlocked ? "tcp" : params_.icePriorityProtocol;
  candidates_.setServer(addr);
  candidates_.setProtocol(protocol_);
  return WYL_Success;
}

int McuStreamSession::setRemoteICECandidate(const std::string& sdpMid, int sdpMLineIndex,
                                            const std::string& candidate) {
  return candidates_.add(sdpMid, sdpMLineIndex, candidate);
}

int McuStreamSession::setAudioSink(ConnectionAudioSink* sink) {
  sinks_.audio = sink;
  return WYL_Success;
}

int McuStreamSession::setVideoSink(ConnectionVideoSink* sink) {
  sinks_.video = sink;
  return WYL_Success;
}

int McuStreamSession::setScreenSink(ConnectionScreenSink* sink) {
  sinks_.screen = sink;
  return WYL_Success;
}

}  // namespace rtcimp
