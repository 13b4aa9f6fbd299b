#include "wyl/mediaext/promptkeyframes.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

#include "absl/types/optional.h"
#include "api/task_queue/pending_task_safety_flag.h"
#include "call/packet_receiver.h"
#include "modules/rtp_rtcp/source/rtcp_packet/common_header.h"
#include "modules/rtp_rtcp/source/rtcp_packet/fir.h"
#include "modules/rtp_rtcp/source/rtcp_packet/pli.h"
#include "modules/rtp_rtcp/source/rtp_util.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "rtc_base/time_utils.h"
#include "wyl/mediaext/call/calldecorator.h"
#include "wyl/mediaext/codecs/encodedframebuffer.h"

namespace rtcimp {
namespace {

using webrtc::VideoFrame;

constexpr int64_t kBetweenKeyFramesUs = 300'000;  // The media engine makes no more of them.
constexpr int64_t kLongestPauseUs = 1'000'000;    // Who shows nothing for longer has stopped, and wants nothing shown.

/// Stands between a source of pictures and the encoder. Pictures come on a thread of the source's own, all else happens
/// on the worker thread.
class LastPicture : public rtc::VideoSourceInterface<VideoFrame>, private rtc::VideoSinkInterface<VideoFrame> {
 public:
  explicit LastPicture(rtc::VideoSourceInterface<VideoFrame>& source) : source_(source) {}

  /// Encodes it once more.
  void repeat() {
    webrtc::MutexLock lock(&lock_);
    const int64_t now = rtc::TimeMicros();
    if (!picture_ || now - cameAt_ > kLongestPauseUs || now - repeatedAt_ < kBetweenKeyFramesUs) return;
    repeatedAt_ = now;
    VideoFrame picture = *picture_;
    // Later than the last one and, as a rule, earlier than the next. The encoder leaves out what has the same time.
    picture.set_timestamp_us(picture.timestamp_us() + std::max(now - cameAt_, rtc::kNumMicrosecsPerMillisec));
    encoder_->OnFrame(picture);
  }

 private:
  void AddOrUpdateSink(rtc::VideoSinkInterface<VideoFrame>* encoder, const rtc::VideoSinkWants& wants) override {
    {
      webrtc::MutexLock lock(&lock_);
      encoder_ = encoder;
    }
    source_.AddOrUpdateSink(this, wants);
  }
  void RemoveSink(rtc::VideoSinkInterface<VideoFrame>*) override {
    source_.RemoveSink(this);
    webrtc::MutexLock lock(&lock_);
    picture_.reset();
  }
  void RequestRefreshFrame() override { source_.RequestRefreshFrame(); }

  void OnFrame(const VideoFrame& picture) override {
    webrtc::MutexLock lock(&lock_);
    picture_.reset();
    if (!EncodedFrameBuffer::Of(picture)) picture_ = picture;
    cameAt_ = rtc::TimeMicros();
    encoder_->OnFrame(picture);
  }
  void OnDiscardedFrame() override { encoder()->OnDiscardedFrame(); }
  void OnConstraintsChanged(const webrtc::VideoTrackSourceConstraints& constraints) override {
    encoder()->OnConstraintsChanged(constraints);
  }

  rtc::VideoSinkInterface<VideoFrame>* encoder() {
    webrtc::MutexLock lock(&lock_);
    return encoder_;
  }

  rtc::VideoSourceInterface<VideoFrame>& source_;
  webrtc::Mutex lock_;  // The encoder takes one picture at a time.
  rtc::VideoSinkInterface<VideoFrame>* encoder_ RTC_GUARDED_BY(lock_) = nullptr;
  absl::optional<VideoFrame> picture_ RTC_GUARDED_BY(lock_);
  int64_t cameAt_ RTC_GUARDED_BY(lock_) = 0, repeatedAt_ RTC_GUARDED_BY(lock_) = -kBetweenKeyFramesUs;
};

class PromptStream : public webrtc::VideoSendStream {
 public:
  PromptStream(webrtc::VideoSendStream& inner, std::vector<uint32_t> ssrcs) : inner_(inner), ssrcs_(std::move(ssrcs)) {}

  webrtc::VideoSendStream& inner() { return inner_; }

  void onKeyFrameRequest(uint32_t ssrc) {
    if (picture_ && std::ranges::count(ssrcs_, ssrc) > 0) picture_->repeat();
  }

  void SetSource(rtc::VideoSourceInterface<VideoFrame>* source,
                 const webrtc::DegradationPreference& preference) override {
    auto picture = source ? std::make_unique<LastPicture>(*source) : nullptr;
    inner_.SetSource(picture.get(), preference);
    picture_ = std::move(picture);
  }

  void UpdateActiveSimulcastLayers(std::vector<bool> layers) override { inner_.UpdateActiveSimulcastLayers(layers); }
  void Start() override { inner_.Start(); }
  void Stop() override { inner_.Stop(); }
  bool started() override { return inner_.started(); }
  void AddAdaptationResource(rtc::scoped_refptr<webrtc::Resource> resource) override {
    inner_.AddAdaptationResource(std::move(resource));
  }
  std::vector<rtc::scoped_refptr<webrtc::Resource>> GetAdaptationResources() override {
    return inner_.GetAdaptationResources();
  }
  void ReconfigureVideoEncoder(webrtc::VideoEncoderConfig config) override {
    inner_.ReconfigureVideoEncoder(std::move(config));
  }
  Stats GetStats() override { return inner_.GetStats(); }

 private:
  webrtc::VideoSendStream& inner_;
  const std::vector<uint32_t> ssrcs_;
  std::unique_ptr<LastPicture> picture_;
};

/// The streams whose key frames an RTCP packet asks for.
std::vector<uint32_t> requestedKeyFrames(rtc::ArrayView<const uint8_t> rtcp) {
  std::vector<uint32_t> ssrcs;
  webrtc::rtcp::CommonHeader header;
  for (const uint8_t* next = rtcp.begin(); next < rtcp.end() && header.Parse(next, rtcp.end() - next);
       next = header.NextPacket()) {
    webrtc::rtcp::Pli pli;
    webrtc::rtcp::Fir fir;
    if (header.type() != webrtc::rtcp::Psfb::kPacketType) continue;
    if (header.fmt() == pli.kFeedbackMessageType && pli.Parse(header)) ssrcs.push_back(pli.media_ssrc());
    if (header.fmt() != fir.kFeedbackMessageType || !fir.Parse(header)) continue;
    for (const auto& request : fir.requests()) ssrcs.push_back(request.ssrc);
  }
  return ssrcs;
}

/// Lives on the media engine's worker thread, like every call, but gets RTCP on the network thread.
class PromptKeyFramesCall : public CallDecorator, private webrtc::PacketReceiver {
 public:
  using CallDecorator::CallDecorator;

  using CallDecorator::CreateVideoSendStream;
  webrtc::VideoSendStream* CreateVideoSendStream(webrtc::VideoSendStream::Config config,
                                                 webrtc::VideoEncoderConfig encoder) override {
    std::vector<uint32_t> ssrcs = config.rtp.ssrcs;
    webrtc::VideoSendStream* const stream = inner().CreateVideoSendStream(std::move(config), std::move(encoder));
    return streams_.emplace_back(std::make_unique<PromptStream>(*stream, std::move(ssrcs))).get();
  }
  void DestroyVideoSendStream(webrtc::VideoSendStream* stream) override {
    inner().DestroyVideoSendStream(&static_cast<PromptStream*>(stream)->inner());
    std::erase_if(streams_, [stream](const auto& known) { return known.get() == stream; });
  }

  webrtc::PacketReceiver* Receiver() override { return this; }

 private:
  DeliveryStatus DeliverPacket(webrtc::MediaType media, rtc::CopyOnWriteBuffer packet, int64_t timeUs) override {
    std::vector<uint32_t> requested;
    if (webrtc::IsRtcpPacket(packet)) requested = requestedKeyFrames(packet);
    const DeliveryStatus status = inner().Receiver()->DeliverPacket(media, std::move(packet), timeUs);
    if (!requested.empty()) {  // Behind what the media engine has just posted: it has to know of the request first.
      worker_thread()->PostTask(webrtc::SafeTask(safety_.flag(), [this, requested = std::move(requested)] {
        for (const auto& stream : streams_) {
          for (const uint32_t ssrc : requested) stream->onKeyFrameRequest(ssrc);
        }
      }));
    }
    return status;
  }

  std::vector<std::unique_ptr<PromptStream>> streams_;
  webrtc::ScopedTaskSafety safety_;
};

}  // namespace

std::unique_ptr<webrtc::CallFactoryInterface> CreatePromptKeyFramesCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner) {
  return std::make_unique<DecoratedCalls<PromptKeyFramesCall>>(std::move(inner));
}

}  // namespace rtcimp
