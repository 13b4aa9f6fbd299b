#include "wyl/mediaext/microphonetap.h"

#include <utility>

namespace rtcimp {

void MicrophoneTap::AddSink(Listener* listener) {
  webrtc::MutexLock lock(&lock_);
  listeners_.push_back(listener);
}

void MicrophoneTap::RemoveSink(Listener* listener) {
  webrtc::MutexLock lock(&lock_);
  std::erase(listeners_, listener);
}

void MicrophoneTap::Process(std::unique_ptr<webrtc::AudioFrame> frame) {
  webrtc::MutexLock lock(&lock_);
  for (Listener* const listener : listeners_) {
    listener->OnData(frame->data(), /*bits_per_sample=*/16, frame->sample_rate_hz(), frame->num_channels(),
                     frame->samples_per_channel());
  }
  if (engine_) engine_(std::move(frame));
}

void MicrophoneTap::SetSink(OnAudioFrameCallback engine) {
  webrtc::MutexLock lock(&lock_);
  engine_ = std::move(engine);
}

}  // namespace rtcimp
