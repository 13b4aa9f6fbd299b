#ifndef TESTS_SERVICE_TESTS_ENGINECLIENT_H_
#define TESTS_SERVICE_TESTS_ENGINECLIENT_H_

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "api/peer_connection_interface.h"
#include "media/base/stream_params.h"
#include "tests/service/mediaserver.h"
#include "tests/support/arrivals.h"

namespace wyltest {

/// A client of the media server with the real media engine: it gets no description and writes the server's itself.
class EngineClient : private webrtc::PeerConnectionObserver, private rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  using Factory = webrtc::PeerConnectionFactoryInterface;

  /// `protocol` says which of the server's candidates it takes.
  explicit EngineClient(const MediaServer::Invitation& server, const std::string& protocol = "udp");
  /// With somebody else's idea of the media engine.
  EngineClient(const MediaServer::Invitation& server, rtc::scoped_refptr<Factory> factory,
               const std::string& protocol = "udp");
  ~EngineClient() override;

  /// Begins to send a moving picture of 640x360, which is hard to compress. With two layers it also sends it at half
  /// that size, under the first SSRC; with three at a quarter, too.
  cricket::StreamParams publish(int layers = 1);
  /// The same with pictures of somebody else's.
  cricket::StreamParams publish(rtc::scoped_refptr<webrtc::VideoTrackSourceInterface> camera, int layers = 1);
  /// Begins to send what the factory's microphone records.
  cricket::StreamParams publishSound();
  void subscribe(const std::vector<cricket::StreamParams>& streams,
                 cricket::MediaType type = cricket::MEDIA_TYPE_VIDEO);
  void subscribe(const cricket::StreamParams& stream) { subscribe(std::vector{stream}); }

  /// Waits until so many more pictures have come.
  void awaitPictures(int count);
  /// Waits for one of this width that has not come yet.
  void awaitPicture(int width);
  /// Shows them to somebody else, too.
  void showTo(rtc::VideoSinkInterface<webrtc::VideoFrame>* viewer) { viewer_ = viewer; }
  /// How many have come so far, and the width of the last one.
  int pictures() const { return pictureCount_; }
  int width() const { return lastWidth_; }
  /// In bits a second: what it may send, as far as it can tell from what the server reports.
  double bandwidthEstimate();
  rtc::scoped_refptr<const webrtc::RTCStatsReport> statistics();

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
  void OnFrame(const webrtc::VideoFrame& picture) override {
    ++pictureCount_;
    lastWidth_ = picture.width();
    pictures_.add(picture.width());
    if (auto* const viewer = viewer_.load()) viewer->OnFrame(picture);
  }

  const MediaServer::Invitation server_;
  const rtc::scoped_refptr<Factory> factory_;
  rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection_;
  std::string answer_;
  rtc::scoped_refptr<webrtc::VideoTrackSourceInterface> camera_;
  int layers_ = 1;
  Arrivals<int> pictures_;  // Their widths.
  std::atomic<int> pictureCount_{0}, lastWidth_{0};
  std::atomic<rtc::VideoSinkInterface<webrtc::VideoFrame>*> viewer_{nullptr};
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_TESTS_ENGINECLIENT_H_
