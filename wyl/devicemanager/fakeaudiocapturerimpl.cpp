#include "wyl/devicemanager/fakeaudiocapturerimpl.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "audio/remix_resample.h"
#include "wyl/devicemanager/applicationsound.h"
#include "wyl/resultcode.h"

namespace rtcimp {

FakeAudioCapturerImpl::~FakeAudioCapturerImpl() { FakeAudioCapturerImpl::enable(false); }

int FakeAudioCapturerImpl::enable(bool on) {
  webrtc::MutexLock changing(&changing_);
  {
    webrtc::MutexLock lock(&lock_);
    if (std::exchange(isOn_, on) == on) return WYL_Success;
    rest_.clear();
  }
  sound_->clear();
  ApplicationSound::Instance().setFed(on ? sound_ : nullptr);
  return WYL_Success;
}

bool FakeAudioCapturerImpl::isRunning() const {
  webrtc::MutexLock lock(&lock_);
  return isOn_;
}

int FakeAudioCapturerImpl::inputCapturedFrame(uint64_t /*pts*/, int sampleRate, int channels, const uint8_t* data,
                                              size_t len) {
  const bool isKnown =
      sampleRate >= 8000 && sampleRate <= 48000 && sampleRate % 100 == 0 && channels >= 1 && channels <= 2;
  if (!data || !isKnown) return WYL_Error_Invalid_Arg;
  webrtc::MutexLock lock(&lock_);
  if (!isOn_) return WYL_Success;
  if (std::exchange(restRate_, sampleRate) != sampleRate) rest_.clear();
  if (std::exchange(restChannels_, channels) != channels) rest_.clear();
  const size_t known = rest_.size(), added = len / sizeof(int16_t);
  rest_.resize(known + added);
  std::memcpy(rest_.data() + known, data, added * sizeof(int16_t));

  const auto framesPerPiece = static_cast<size_t>(sampleRate) * FedSound::kPieceMs / 1000;
  const size_t pieceSize = framesPerPiece * static_cast<size_t>(channels);
  size_t position = 0;
  for (; rest_.size() - position >= pieceSize; position += pieceSize) {
    frame_.sample_rate_hz_ = FedSound::kSampleRate;
    frame_.num_channels_ = FedSound::kChannels;
    webrtc::voe::RemixAndResample(&rest_[position], framesPerPiece, static_cast<size_t>(channels), sampleRate,
                                  &resampler_, &frame_);
    sound_->add({frame_.data(), frame_.data() + frame_.samples_per_channel_ * frame_.num_channels_});
  }
  rest_.erase(rest_.begin(), rest_.begin() + static_cast<ptrdiff_t>(position));
  return WYL_Success;
}

int FakeAudioCapturerImpl::inputAACFrame(uint64_t /*pts*/, int /*sampleRate*/, int channels, const uint8_t* data,
                                         size_t len, int /*duration*/) {
  const bool isNothing = !data || len == 0 || channels == 0;
  return isNothing || !isRunning() ? WYL_Success : WYL_Error_Invalid_Arg;
}

}  // namespace rtcimp

namespace qelv::wyl {
namespace {

webrtc::Mutex& instanceLock() {
  static auto* const lock = new webrtc::Mutex;
  return *lock;
}

FakeAudioCapturer* instance = nullptr;

}  // namespace

FakeAudioCapturer* FakeAudioCapturer::Instance() {
  webrtc::MutexLock lock(&instanceLock());
  if (!instance) instance = new rtcimp::FakeAudioCapturerImpl;
  return instance;
}

void FakeAudioCapturer::Destroy(FakeAudioCapturer* /*capturer*/) {
  webrtc::MutexLock lock(&instanceLock());
  delete static_cast<rtcimp::FakeAudioCapturerImpl*>(std::exchange(instance, nullptr));
}

bool FakeAudioCapturer::hasUsedCapturer() {
  webrtc::MutexLock lock(&instanceLock());
  return instance != nullptr;
}

}  // namespace qelv::wyl
