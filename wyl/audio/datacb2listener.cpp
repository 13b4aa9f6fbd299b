#include "wyl/audio/datacb2listener.h"

#include <cstdlib>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

constexpr int64_t kNanosecondsPerMillisecond = 1'000'000;
constexpr int64_t kNanosecondsPerSecond = 1'000'000'000;
constexpr size_t kSamplesPerPiece = 1024;

/// When sound is further from the clock than that, it was interrupted, and its time begins anew.
constexpr int64_t kMostDrift = 200 * kNanosecondsPerMillisecond;

}  // namespace

void DataCb2Listener::onAudioData(const std::string& userId, uint64_t milliseconds, int sampleRate, int channels,
                                  const uint8_t* data, unsigned len) {
  const int64_t arrival = static_cast<int64_t>(milliseconds) * kNanosecondsPerMillisecond;
  if (!isBuffered_) {
    return target_->onAudioData(userId, static_cast<uint64_t>(arrival), sampleRate, channels, data, len);
  }
  buffer_.insert(buffer_.end(), data, data + len);
  const size_t size = kSamplesPerPiece * static_cast<size_t>(channels) * sizeof(int16_t);
  if (buffer_.size() <= size) return;
  const auto end = buffer_.begin() + static_cast<ptrdiff_t>(size);
  const std::vector<uint8_t> piece(buffer_.begin(), end);
  buffer_.erase(buffer_.begin(), end);
  time_ = nextTime(arrival, sampleRate);
  target_->onAudioData(userId, static_cast<uint64_t>(time_), sampleRate, channels, piece.data(),
                       static_cast<unsigned>(size));  // Who hears it may end this listener.
}

int64_t DataCb2Listener::nextTime(int64_t arrival, int sampleRate) {
  const int64_t difference = std::abs(time_ - arrival);
  if (difference <= kMostDrift) {
    return time_ + static_cast<int64_t>(kSamplesPerPiece) * kNanosecondsPerSecond / sampleRate;
  }
  if (time_ != 0) {
    WYL_LOG_OF(this, INFO) << "reset audio timestamp_ns, diff=" << difference << ",timestamp_ns=" << arrival;
  }
  return arrival;
}

}  // namespace rtcimp
