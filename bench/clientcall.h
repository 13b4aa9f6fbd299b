#ifndef BENCH_CLIENTCALL_H_
#define BENCH_CLIENTCALL_H_

#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "api/stats/rtcstats_objects.h"
#include "api/task_queue/default_task_queue_factory.h"
#include "bench/barecamera.h"
#include "bench/call.h"
#include "modules/audio_device/include/test_audio_device.h"
#include "tests/service/tests/engineclient.h"
#include "wyl/thread/threadmanager.h"

namespace wylbench {

/// A call of two clients that are nothing but a media engine. What they must know of each other, they know.
class ClientCall : public Call {
 public:
  using Engine = rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface>;
  using Sound = rtc::scoped_refptr<webrtc::AudioDeviceModule>;
  /// Makes the media engine that both have.
  using Build = Engine (*)(rtcimp::ThreadManager& threads, const Sound& sound);

  /// Of Anna, who is alone at first. She sends her picture in so many sizes. Without one, her voice does not have to
  /// wait for it.
  ClientCall(Build build, const wyltest::LinkQuality& annasLink, int sizes = 1, const std::string& host = "127.0.0.1")
      : Call(annasLink, host),
        annasEngine_(build(annasThreads_, sound(std::make_unique<Mouth>(*this), nullptr))),
        bensEngine_(build(bensThreads_, sound(nullptr, std::make_unique<Ear>(*this)))) {
    anna_ = 1;
    annasClient_.emplace(media().admit(anna_), annasEngine_);
    media().nextConnected();
    speech_ = annasClient_->publishSound();
    voice_ = speech_.first_ssrc();
    if (sizes == 0) return;
    scene_.begin([source = source_](const webrtc::VideoFrame& frame) { source->deliver(frame); });
    film_ = annasClient_->publish(source_, sizes);
    picture_ = film_.first_ssrc();
  }
  ~ClientCall() override { scene_.end(); }

  void comeBen() override {
    ben_ = 2;
    bensClient_.emplace(media().admit(ben_), bensEngine_);
    bensClient_->showTo(&seen_);
    if (film_.has_ssrcs()) bensClient_->subscribe(film_);  // First: he is told of her stream once, with what it has.
    bensClient_->subscribe({speech_}, cricket::MEDIA_TYPE_AUDIO);
    media().nextConnected();
    media().forward(anna_, {voice_}, ben_);
    if (film_.has_ssrcs()) media().forward(anna_, sizes(), ben_);
  }
  void leaveBen() override { bensClient_.reset(); }
  Voice voiceForBen() override {
    const auto statistics = bensClient_->statistics();
    for (const auto* stream : statistics->GetStatsOfType<webrtc::RTCInboundRTPStreamStats>()) {
      if (*stream->kind != "audio") continue;
      return {.lost = static_cast<double>(*stream->packets_lost),
              .arrived = static_cast<double>(*stream->packets_received)};
    }
    return {};
  }

  void comeCarl() override {
    constexpr int kCarl = 3;
    carlsClient_.emplace(media().admit(kCarl), bensEngine_);
    carlsClient_->subscribe(film_);
    media().nextConnected();
    media().forward(anna_, sizes(), kCarl);
  }
  int widthForCarl() const override { return carlsClient_->width(); }

  /// Of what Ben was given to hear so far: all samples, and those that the engine made up for missing ones.
  struct Samples {
    double all = 0, madeUp = 0;
  };
  Samples samples() {
    Samples samples;
    const auto statistics = bensClient_->statistics();
    for (const auto* stream : statistics->GetStatsOfType<webrtc::RTCInboundRTPStreamStats>()) {
      if (*stream->kind != "audio") continue;
      samples.all += static_cast<double>(*stream->total_samples_received);
      samples.madeUp += static_cast<double>(*stream->concealed_samples);
    }
    return samples;
  }

 private:
  using Device = webrtc::TestAudioDeviceModule;
  static constexpr int kSampleRate = wyltest::Voice::kSampleRate;

  struct Mouth : Device::Capturer {
    explicit Mouth(ClientCall& call) : call(call) {}
    int SamplingFrequency() const override { return kSampleRate; }
    int NumChannels() const override { return 1; }
    bool Capture(rtc::BufferT<int16_t>* sound) override {
      sound->SetSize(Device::SamplesPerFrame(kSampleRate));
      call.speak(sound->data(), sound->size());
      return true;
    }
    ClientCall& call;
  };
  struct Ear : Device::Renderer {
    explicit Ear(ClientCall& call) : call(call) {}
    int SamplingFrequency() const override { return kSampleRate; }
    int NumChannels() const override { return 1; }
    bool Render(rtc::ArrayView<const int16_t> sound) override {
      call.heard_.onSound(sound.data(), sound.size());
      return true;
    }
    ClientCall& call;
  };

  std::vector<uint32_t> sizes() const {
    std::vector<uint32_t> ssrcs;
    film_.GetPrimarySsrcs(&ssrcs);
    return ssrcs;
  }

  Sound sound(std::unique_ptr<Device::Capturer> mouth, std::unique_ptr<Device::Renderer> ear) {
    return Device::Create(queues_.get(), std::move(mouth), std::move(ear));
  }

  const std::unique_ptr<webrtc::TaskQueueFactory> queues_ = webrtc::CreateDefaultTaskQueueFactory();
  rtcimp::ThreadManagerImp annasThreads_, bensThreads_;
  const Engine annasEngine_, bensEngine_;
  const rtc::scoped_refptr<BareSource> source_ = rtc::make_ref_counted<BareSource>();
  std::optional<wyltest::EngineClient> annasClient_, bensClient_, carlsClient_;
  cricket::StreamParams film_, speech_;
};

}  // namespace wylbench

#endif  // BENCH_CLIENTCALL_H_
