#ifndef TESTS_SERVICE_ENGINECLIENT_H_
#define TESTS_SERVICE_ENGINECLIENT_H_

#include <memory>
#include <string>

#include "api/peer_connection_interface.h"
#include "media/base/stream_params.h"
#include "tests/service/mediaserver.h"
#include "tests/support/arrivals.h"

namespace wyltest {

/// A client of the media server with the real media engine: it gets no description and writes the server's itself.
class EngineClient : private webrtc::PeerConnectionObserver, private rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  /// `protocol` says which of the server's candidates it takes.
  explicit EngineClient(const MediaServer::Invitation& server, const std::string& protocol = "udp");
  ~EngineClient() override;

  /// Begins to send a moving picture of 640x360, which is hard to compress. With two layers it also sends it at half
  /// that size, under the first SSRC.
  cricket::StreamParams publish(int layers = 1);
  void subscribe(const cricket::StreamParams& stream);

  /// Waits until so many more pictures have come.
  void awaitPictures(int count);
  /// Waits for one of this width that has not come yet.
  void awaitPicture(int width);
  /// In bits a second: what it may send, as far as it can tell from what the server reports.
  double bandwidthEstimate();

 private:
  class Camera;

  void negotiate();
  /// The server's, to the first offer of this end.
  std::string answerTo(const webrtc::SessionDescriptionInterface& offer) const;
  void useCredentials(cricket::TransportDescription& transport) const;

  void OnSignalingChange(webrtc::PeerConnectionInterface::SignalingState) override {}
  void OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface>) override {}
  void OnIceGatheringChange(webrtc::PeerConnectionInterface::IceGatheringState) override {}
  void OnIceCandidate(const webrtc::IceCandidateInterface*) override {}
  void OnAddStream(rtc::scoped_refptr<webrtc::MediaStreamInterface> stream) override;
  void OnFrame(const webrtc::VideoFrame& picture) override { pictures_.add(picture.width()); }

  const MediaServer::Invitation server_;
  rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection_;
  std::string answer_;
  rtc::scoped_refptr<Camera> camera_;
  int layers_ = 1;
  Arrivals<int> pictures_;  // Their widths.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_ENGINECLIENT_H_
