#ifndef WYL_WYLBASE_PEERCONNECTION_MCUSTREAMSESSION_H_
#define WYL_WYLBASE_PEERCONNECTION_MCUSTREAMSESSION_H_

#include <memory>
#include <string>

#include "api/peer_connection_interface.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/peerconnection/remotecandidates.h"
#include "wyl/wylbase/peerconnection/streamsession.h"

namespace rtcimp {

/// The stream session of a room with a media server. The server never sends a session description: for every change of
/// its media the client makes an offer, and writes the server's answer itself from what the join reply has told.
class McuStreamSession final : public StreamSession, private webrtc::PeerConnectionObserver {
 public:
  McuStreamSession() = default;
  ~McuStreamSession() override { uninitlize(); }

  int setParams(const Params& params) override;
  int setVideoCodec(const std::string& codec) override;
  int setAutoSubscribeAudio(bool enable) override;

  int initlize(ConnectionSink* sink, bool dropRecvMedia) override;
  int reconnect(ConnectionSink* sink, bool dropRecvMedia) override;
  int refreshNetwork() override;
  int closeConnect() override;
  int uninitlize() override;
  StreamState getState() const override { return state_; }

  int setSignalSession(std::shared_ptr<SignalSession> session) override;
  int sendPdu(int type, int priority, int src, int dst, const std::string& body) override;

  int setRemoteICEaddr(const std::string& addr, bool udpBlocked) override;
  int setRemoteICECandidate(const std::string& sdpMid, int sdpMLineIndex, const std::string& candidate) override;

  int setAudioSink(ConnectionAudioSink* sink) override;
  int setVideoSink(ConnectionVideoSink* sink) override;
  int setScreenSink(ConnectionScreenSink* sink) override;

 private:
  using IceState = webrtc::PeerConnectionInterface::IceConnectionState;
  using Description = std::unique_ptr<webrtc::SessionDescriptionInterface>;

  int connect();

  // Every change takes an offer of what is there now, and the server's answer to it.
  int ExchangeSdp(bool restartIce);
  int SetLocalSdp(bool restartIce);
  int SetLocalDesc(Description offer);
  int SetRemoteSdp(const std::string& answer);
  int SetRemoteDesc(Description answer);
  void preferCodecs(webrtc::SessionDescriptionInterface& description) const;

  void HandleIceStateChange(IceState state);
  void tryAgain();
  void waitForConnection();
  void tell(StreamState state);

  // webrtc::PeerConnectionObserver, on "rtc signaling_thread".
  void OnIceConnectionChange(IceState state) override;
  void OnSignalingChange(webrtc::PeerConnectionInterface::SignalingState /*state*/) override {}
  void OnIceGatheringChange(webrtc::PeerConnectionInterface::IceGatheringState /*state*/) override {}
  void OnIceCandidate(const webrtc::IceCandidateInterface* /*candidate*/) override {}  // The server finds us.
  void OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface> /*channel*/) override {}

  rtc::Thread* const thread_ = rtc::Thread::Current();
  Params params_;
  std::string localIceUfrag_;
  std::string protocol_ = "udp";
  std::string videoCodec_ = "h264";
  bool autoSubscribeAudio_ = true;
  struct {
    ConnectionSink* connection = nullptr;
    ConnectionAudioSink* audio = nullptr;
    ConnectionVideoSink* video = nullptr;
    ConnectionScreenSink* screen = nullptr;
  } sinks_;

  std::shared_ptr<SignalSession> signalSession_;
  rtc::scoped_refptr<webrtc::PeerConnectionInterface> peerConnection_;
  RemoteCandidates candidates_;
  StreamState state_ = StreamState::none;  // As the sink was told.
  bool isInitialized_ = false;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_MCUSTREAMSESSION_H_
