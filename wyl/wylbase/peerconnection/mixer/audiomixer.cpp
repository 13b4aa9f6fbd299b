#include "wyl/wylbase/peerconnection/mixer/audiomixer.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "modules/audio_mixer/audio_mixer_impl.h"

namespace rtcimp {
namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr milliseconds kPiece(10);

/// The media engine's mixer has a place for each from the start.
constexpr int kMostVoices = 1000;

/// A thread that is later than this does not make up for what it has missed.
constexpr milliseconds kLatest(50);

webrtc::TimeDelta until(Clock::time_point time) {
  const auto left = std::chrono::duration_cast<std::chrono::microseconds>(time - Clock::now());
  return webrtc::TimeDelta::Micros(std::max<int64_t>(0, left.count()));
}

}  // namespace

AudioMixer::AudioMixer(Sink listener)
    : listener_(std::move(listener)),
      mixer_(webrtc::AudioMixerImpl::Create(/*max_sources_to_mix=*/kMostVoices)),
      thread_(rtc::PlatformThread::SpawnJoinable([this] { run(); }, "AudioMixer",
                                                 rtc::ThreadAttributes().SetPriority(rtc::ThreadPriority::kHigh))) {}

AudioMixer::~AudioMixer() {
  end_.Set();
  thread_.Finalize();
}

void AudioMixer::run() {
  webrtc::AudioFrame frame;
  Clock::time_point next = Clock::now();
  while (!end_.Wait(until(next))) {
    mix(frame);
    next += kPiece;
    if (Clock::now() - next > kLatest) next = Clock::now();
  }
}

void AudioMixer::mix(webrtc::AudioFrame& frame) {
  mixer_->Mix(/*number_of_channels=*/1, &frame);
  const bool hadVoices = frame.elapsed_time_ms_ >= 0;  // What the engine's mixer says without any.
  if (!hadVoices) return;
  listener_->OnData(frame.data(), /*bits_per_sample=*/16, frame.sample_rate_hz(), frame.num_channels(),
                    frame.samples_per_channel());
}

}  // namespace rtcimp
