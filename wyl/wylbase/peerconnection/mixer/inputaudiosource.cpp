#include "wyl/wylbase/peerconnection/mixer/inputaudiosource.h"

#include <utility>

#include "audio/remix_resample.h"

namespace rtcimp {
namespace {

// In pieces of 10 ms.
constexpr size_t kKeptBack = 10;
constexpr size_t kMostWaiting = 40;  // After that the voice is too late, and all but the newest are dropped.
constexpr size_t kLeftOfThem = 4;

}  // namespace

InputAudioSource::InputAudioSource(rtc::scoped_refptr<webrtc::AudioMixer> mixer) : mixer_(std::move(mixer)) {
  mixer_->AddSource(this);
}

InputAudioSource::~InputAudioSource() { mixer_->RemoveSource(this); }

void InputAudioSource::OnData(const void* samples, int /*bitsPerSample*/, int sampleRate, size_t channels,
                              size_t samplesPerChannel) {
  const auto* const first = static_cast<const int16_t*>(samples);
  Piece piece = {sampleRate, channels, {first, first + samplesPerChannel * channels}};
  webrtc::MutexLock lock(&lock_);
  waiting_.push_back(std::move(piece));
  sampleRate_ = sampleRate;
  if (waiting_.size() > kKeptBack) isFilling_ = false;
  if (waiting_.size() >= kMostWaiting) {
    waiting_.erase(waiting_.begin(), waiting_.end() - static_cast<ptrdiff_t>(kLeftOfThem));
  }
}

InputAudioSource::AudioFrameInfo InputAudioSource::GetAudioFrameWithInfo(int sampleRate, webrtc::AudioFrame* frame) {
  Piece piece;
  {
    webrtc::MutexLock lock(&lock_);
    if (waiting_.empty()) isFilling_ = true;
    if (isFilling_) return AudioFrameInfo::kMuted;  // The mixer would log an error each time.
    piece = std::move(waiting_.front());
    waiting_.pop_front();
  }
  frame->UpdateFrame(/*timestamp=*/0, /*data=*/nullptr, /*samples_per_channel=*/0, sampleRate,
                     webrtc::AudioFrame::kNormalSpeech, webrtc::AudioFrame::kVadPassive, piece.channels);
  frame->elapsed_time_ms_ = 0;
  webrtc::voe::RemixAndResample(piece.samples.data(), piece.samples.size() / piece.channels, piece.channels,
                                piece.sampleRate, &resampler_, frame);
  return AudioFrameInfo::kNormal;
}

int InputAudioSource::PreferredSampleRate() const {
  webrtc::MutexLock lock(&lock_);
  return sampleRate_;
}

}  // namespace rtcimp
