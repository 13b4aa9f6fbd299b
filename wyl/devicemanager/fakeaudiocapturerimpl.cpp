#include "wyl/devicemanager/fakeaudiocapturerimpl.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "audio/remix_resample.h"
#include "wyl/devicemanager/applicationsound.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

// Of what is sent.
constexpr int kSampleRate = 48000, kChannels = 2, kPieceMs = 10;
constexpr size_t kMostPieces = 500;  // Five seconds.

}  // namespace

class FakeAudioCapturerImpl::Queue : public InputAudioInterface {
 public:
  using Piece = std::vector<int16_t>;

  void add(Piece piece) {
    webrtc::MutexLock lock(&lock_);
    if (pieces_.size() < kMostPieces) pieces_.push_back(std::move(piece));
  }
  void clear() {
    webrtc::MutexLock lock(&lock_);
    pieces_.clear();
  }

 private:
  void GetAudioFormat(int* sampleRate, int* channels, int* periodMs) override {
    *sampleRate = kSampleRate;
    *channels = kChannels;
    *periodMs = kPieceMs;
  }
  int ReadRecordedData(int /*sampleRate*/, int /*channels*/, void* buffer, int length) override {
    webrtc::MutexLock lock(&lock_);
    if (pieces_.empty()) return 0;
    std::memcpy(buffer, pieces_.front().data(), static_cast<size_t>(length));
    pieces_.pop_front();
    return 1;
  }

  webrtc::Mutex lock_;
  std::deque<Piece> pieces_ RTC_GUARDED_BY(lock_);
};

FakeAudioCapturerImpl::FakeAudioCapturerImpl() : queue_(std::make_shared<Queue>()) {}

FakeAudioCapturerImpl::~FakeAudioCapturerImpl() { FakeAudioCapturerImpl::enable(false); }

int FakeAudioCapturerImpl::enable(bool on) {
  {
    webrtc::MutexLock lock(&lock_);
    if (std::exchange(isOn_, on) == on) return WYL_Success;
    rest_.clear();
  }
  queue_->clear();
  ApplicationSound::Instance().setFed(on ? queue_ : nullptr);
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

  const auto framesPerPiece = static_cast<size_t>(sampleRate) * kPieceMs / 1000;
  const size_t pieceSize = framesPerPiece * static_cast<size_t>(channels);
  size_t position = 0;
  for (; rest_.size() - position >= pieceSize; position += pieceSize) {
    frame_.sample_rate_hz_ = kSampleRate;
    frame_.num_channels_ = kChannels;
    webrtc::voe::RemixAndResample(&rest_[position], framesPerPiece, static_cast<size_t>(channels), sampleRate,
                                  &resampler_, &frame_);
    queue_->add({frame_.data(), frame_.data() + frame_.samples_per_channel_ * frame_.num_channels_});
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
