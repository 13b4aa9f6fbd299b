#include "wyl/mediaext/repeats/repeatscall.h"

#include <map>
#include <utility>

#include "call/packet_receiver.h"
#include "modules/rtp_rtcp/source/rtp_util.h"
#include "rtc_base/time_utils.h"
#include "wyl/mediaext/call/calldecorator.h"
#include "wyl/mediaext/repeats/repeatwait.h"

namespace rtcimp {
namespace {

/// Lives on the media engine's worker thread, like every call.
class RepeatsCall : public CallDecorator, private webrtc::PacketReceiver {
 public:
  using CallDecorator::CallDecorator;

  webrtc::AudioReceiveStreamInterface* CreateAudioReceiveStream(
      const webrtc::AudioReceiveStreamInterface::Config& config) override {
    webrtc::AudioReceiveStreamInterface* const stream = inner().CreateAudioReceiveStream(config);
    sounds_[config.rtp.remote_ssrc] = {.stream = stream};
    return stream;
  }
  void DestroyAudioReceiveStream(webrtc::AudioReceiveStreamInterface* stream) override {
    std::erase_if(sounds_, [&](const auto& sound) { return sound.second.stream == stream; });
    inner().DestroyAudioReceiveStream(stream);
  }

  webrtc::PacketReceiver* Receiver() override { return this; }

 private:
  struct Sound {
    webrtc::AudioReceiveStreamInterface* stream;
    RepeatWait wait;
  };

  DeliveryStatus DeliverPacket(webrtc::MediaType media, rtc::CopyOnWriteBuffer packet, int64_t timeUs) override {
    if (media == webrtc::MediaType::AUDIO && webrtc::IsRtpPacket(packet)) adaptWait(packet);
    return inner().Receiver()->DeliverPacket(media, std::move(packet), timeUs);
  }

  void adaptWait(rtc::ArrayView<const uint8_t> packet) {
    const auto found = sounds_.find(webrtc::ParseRtpSsrc(packet));
    if (found == sounds_.end()) return;
    auto& [stream, wait] = found->second;
    const int before = wait.ms();
    wait.onPacket(packet, rtc::TimeMillis());
    if (wait.ms() != before) stream->SetBaseMinimumPlayoutDelayMs(wait.ms());
  }

  std::map<uint32_t, Sound> sounds_;  ///< By SSRC.
};

}  // namespace

std::unique_ptr<webrtc::CallFactoryInterface> CreateRepeatsCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner) {
  return std::make_unique<DecoratedCalls<RepeatsCall>>(std::move(inner));
}

}  // namespace rtcimp
