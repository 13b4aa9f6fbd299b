#ifndef TESTS_SERVICE_MEDIA_NUMBERING_H_
#define TESTS_SERVICE_MEDIA_NUMBERING_H_

#include <algorithm>
#include <cstdint>
#include <optional>

namespace wyltest {

/// The numbers under which a receiver gets a stream's packets: those of the sender, until a stream that was away for
/// long returns. SRTP would take its numbers for earlier ones, so they go on from the last.
class Numbering {
 public:
  /// Nothing for one from before the last beginning: the receiver may have another one under its number.
  std::optional<uint16_t> toReceiver(uint16_t number) {
    if (!highest_) highest_ = number;
    int16_t step = number + shift_ - *highest_;
    if (beginsAgain_ || step > kLongestStep || step < -kOldest) {
      shift_ += 2 - step;  // Leaves one out: something is missing here.
      step = 2;
      beginsAgain_ = false;
      known_ = -step;  // None before this one.
    }
    if (step > 0) {
      *highest_ += step;
      known_ = std::min(known_ + step, kOldest);
    }
    if (-step > known_) return std::nullopt;
    return number + shift_;
  }
  /// Nothing for a number that the receiver got, or missed, before the last beginning.
  std::optional<uint16_t> toSender(uint16_t number) const {
    const int16_t age = highest_.value_or(number) - number;
    if (age > known_) return std::nullopt;
    return number - shift_;
  }

  /// The receiver does not get this one, and should not miss it: the next one gets its number. But not while one before
  /// it may still come.
  void leaveOut(uint16_t number) {
    const int16_t step = number + shift_ - highest_.value_or(number);
    if (step != 1) return;
    --shift_;
    known_ = -1;
  }

  /// The next packet is the first of a stream that has nothing to do with the one so far.
  void beginAgain() { beginsAgain_ = highest_.has_value(); }

 private:
  static constexpr int kLongestStep = 0x4000;
  static constexpr int kOldest = 1000;

  uint16_t shift_ = 0;
  std::optional<uint16_t> highest_;
  int known_ = kOldest;  // So many numbers before the highest have the same shift.
  bool beginsAgain_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_NUMBERING_H_
