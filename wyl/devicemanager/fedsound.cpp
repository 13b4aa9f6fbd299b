#include "wyl/devicemanager/fedsound.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "rtc_base/time_utils.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

constexpr int kMostMs = 5000;       // In store. A pause as long is the end of whatever was fed.
constexpr int kBeginningMs = 1000;  // In which a lead is built up.
constexpr int kWhileMs = 5000;      // Of what is fed in one piece, nothing is left by then.
constexpr int kToleranceMs = 50;    // The application's timers are not exact.

}  // namespace

void FedSound::add(Piece piece) {
  webrtc::MutexLock lock(&lock_);
  const int64_t now = rtc::TimeMillis();
  if (fed_ == 0 || now - fedAt_ > kMostMs) {
    beganAt_ = now;
    fed_ = lead_ = 0;
  }
  fedAt_ = now;
  ++fed_;
  if (now - beganAt_ < kBeginningMs) lead_ = std::max(lead_, fed_ - (now - beganAt_) / kPieceMs);
  if (pieces_.size() < kMostMs / kPieceMs) pieces_.push_back(std::move(piece));
}

void FedSound::clear() {
  webrtc::MutexLock lock(&lock_);
  pieces_.clear();
  fed_ = 0;
}

void FedSound::GetAudioFormat(int* sampleRate, int* channels, int* periodMs) {
  *sampleRate = kSampleRate;
  *channels = kChannels;
  *periodMs = kPieceMs;
  webrtc::MutexLock lock(&lock_);
  dropLate(pieces_.size());
}

int FedSound::ReadRecordedData(int /*sampleRate*/, int /*channels*/, void* buffer, int length) {
  webrtc::MutexLock lock(&lock_);
  leastWaiting_ = std::min(leastWaiting_, pieces_.size());
  if (++reads_ == kWhileMs / kPieceMs) dropLate(leastWaiting_);
  if (pieces_.empty()) return 0;
  std::memcpy(buffer, pieces_.front().data(), static_cast<size_t>(length));
  pieces_.pop_front();
  return 1;
}

/// Of what has been waiting all the while.
void FedSound::dropLate(size_t waiting) {
  reads_ = 0;
  leastWaiting_ = kNone;
  const auto late = static_cast<int64_t>(waiting) - lead_;
  if (late <= kToleranceMs / kPieceMs) return;
  WYL_LOG_OF(this, INFO) << "late: " << late * kPieceMs << " ms";
  pieces_.erase(pieces_.begin(), pieces_.begin() + late);
}

}  // namespace rtcimp
