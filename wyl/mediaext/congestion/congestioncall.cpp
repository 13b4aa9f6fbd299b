#include "wyl/mediaext/congestion/congestioncall.h"

#include <atomic>
#include <map>
#include <utility>
#include <vector>

#include "call/packet_receiver.h"
#include "call/rtp_transport_controller_send_interface.h"
#include "modules/rtp_rtcp/source/rtcp_packet/pli.h"
#include "modules/rtp_rtcp/source/rtp_util.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "rtc_base/time_utils.h"
#include "wyl/mediaext/call/calldecorator.h"
#include "wyl/mediaext/congestion/arrivalfilter.h"
#include "wyl/mediaext/congestion/losscontroller.h"
#include "wyl/mediaext/congestion/requestfilter.h"

namespace rtcimp {
namespace {

/// The media engine makes no other one sooner. Without it, nothing would take the place of what is not sent again.
constexpr int64_t kBetweenKeyFramesMs = 300;

/// What the inner call needs and does not own.
struct CongestionControl {
  std::atomic<const webrtc::RtpTransportControllerSendInterface*> transport{nullptr};  ///< There before any controller.
  LinkNews news;
  const std::unique_ptr<webrtc::NetworkControllerFactoryInterface> controllers = CreateLossControllerFactory(
      [this] { return webrtc::TimeDelta::Millis(transport.load()->GetPacerQueuingDelayMs()); }, news);
};

webrtc::CallConfig with(webrtc::NetworkControllerFactoryInterface& controllers, webrtc::CallConfig config) {
  config.network_controller_factory = &controllers;
  return config;
}

/// Stands between a video and the network, and notes how far it has been sent.
class SentVideo : public webrtc::Transport {
 public:
  static constexpr int kNothing = -1;

  SentVideo(webrtc::Transport* network, const std::vector<uint32_t>& ssrcs) : network_(network) {
    for (const uint32_t ssrc : ssrcs) last_[ssrc] = kNothing;
  }
  /// The numbers of the last packets, or `kNothing`, by SSRC.
  const std::map<uint32_t, std::atomic<int>>& last() const { return last_; }

 private:
  bool SendRtp(const uint8_t* packet, size_t length, const webrtc::PacketOptions& options) override {
    const auto last = last_.find(webrtc::ParseRtpSsrc({packet, length}));
    if (last != last_.end() && !options.is_retransmit) last->second = webrtc::ParseRtpSequenceNumber({packet, length});
    return network_->SendRtp(packet, length, options);
  }
  bool SendRtcp(const uint8_t* packet, size_t length) override { return network_->SendRtcp(packet, length); }

  webrtc::Transport* const network_;
  std::map<uint32_t, std::atomic<int>> last_;
};

/// Lives on the media engine's worker thread, like every call, but gets RTCP on the network thread, and hears there
/// what has left.
class CongestionCall : private CongestionControl, public CallDecorator, private webrtc::PacketReceiver {
 public:
  CongestionCall(webrtc::CallFactoryInterface& innerCalls, const webrtc::CallConfig& config)
      : CallDecorator(innerCalls, with(*controllers, config)) {
    transport = inner().GetTransportControllerSend();
  }

  using CallDecorator::CreateVideoSendStream;
  webrtc::VideoSendStream* CreateVideoSendStream(webrtc::VideoSendStream::Config config,
                                                 webrtc::VideoEncoderConfig encoder) override {
    auto video = std::make_unique<SentVideo>(config.send_transport, config.rtp.ssrcs);
    config.send_transport = video.get();
    webrtc::VideoSendStream* const stream = inner().CreateVideoSendStream(std::move(config), std::move(encoder));
    webrtc::MutexLock lock(&videosLock_);
    videos_[stream] = std::move(video);
    return stream;
  }
  void DestroyVideoSendStream(webrtc::VideoSendStream* stream) override {
    inner().DestroyVideoSendStream(stream);
    webrtc::MutexLock lock(&videosLock_);
    videos_.erase(stream);
  }

  webrtc::PacketReceiver* Receiver() override { return this; }
  void OnSentPacket(const rtc::SentPacket& packet) override {
    if (packet.packet_id >= 0) arrivalFilter_.onSent(static_cast<uint16_t>(packet.packet_id));
    inner().OnSentPacket(packet);
  }

 private:
  DeliveryStatus DeliverPacket(webrtc::MediaType media, rtc::CopyOnWriteBuffer packet, int64_t timeUs) override {
    if (!webrtc::IsRtcpPacket(packet)) return inner().Receiver()->DeliverPacket(media, std::move(packet), timeUs);
    const bool mayBeginAnew = rtc::TimeMillis() - begunAnewMs_ >= kBetweenKeyFramesMs;
    if (mayBeginAnew && news.hasNarrowed.exchange(false)) beginAnew(media, timeUs);
    packet = requestFilter_.filter(
        arrivalFilter_.filter(packet),
        {.nowMs = rtc::TimeMillis(), .roundTripMs = news.roundTripMs, .overtakenMs = news.overtakenMs});
    return packet.size() == 0 ? DELIVERY_OK : inner().Receiver()->DeliverPacket(media, std::move(packet), timeUs);
  }

  /// A key frame takes the place of all that was sent before.
  void beginAnew(webrtc::MediaType media, int64_t timeUs) {
    begunAnewMs_ = rtc::TimeMillis();
    webrtc::MutexLock lock(&videosLock_);
    for (const auto& [stream, video] : videos_) {
      for (const auto& [ssrc, number] : video->last()) {
        if (number == SentVideo::kNothing) continue;
        requestFilter_.abandon(ssrc, number, rtc::TimeMillis());
        webrtc::rtcp::Pli request;
        request.SetMediaSsrc(ssrc);
        inner().Receiver()->DeliverPacket(media, rtc::CopyOnWriteBuffer(request.Build()), timeUs);
      }
    }
  }

  webrtc::Mutex videosLock_;
  std::map<webrtc::VideoSendStream*, std::unique_ptr<SentVideo>> videos_ RTC_GUARDED_BY(videosLock_);
  RequestFilter requestFilter_;  ///< These three are for the network thread.
  ArrivalFilter arrivalFilter_;
  int64_t begunAnewMs_ = -kBetweenKeyFramesMs;
};

}  // namespace

std::unique_ptr<webrtc::CallFactoryInterface> CreateCongestionCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner) {
  return std::make_unique<DecoratedCalls<CongestionCall>>(std::move(inner));
}

}  // namespace rtcimp
