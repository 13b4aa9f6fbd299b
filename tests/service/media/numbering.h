#ifndef TESTS_SERVICE_MEDIA_NUMBERING_H_
#define TESTS_SERVICE_MEDIA_NUMBERING_H_

#include <cstdint>
#include <optional>

namespace wyltest {

/// The numbers under which a receiver gets a stream's packets: those of the sender, until a stream that was away for
/// long returns. SRTP would take its numbers for earlier ones, so they go on from the last.
class Numbering {
 public:
  uint16_t toReceiver(uint16_t number) {
    if (!highest_) highest_ = number;
    int16_t step = number + shift_ - *highest_;
    if (step > kLongestStep || step < -kOldest) {
      shift_ += 2 - step;  // Leaves one out: something is missing here.
      step = 2;
    }
    if (step > 0) *highest_ += step;
    return number + shift_;
  }
  uint16_t toSender(uint16_t number) const { return number - shift_; }

 private:
  static constexpr int kLongestStep = 0x4000;
  static constexpr int kOldest = 1000;

  uint16_t shift_ = 0;
  std::optional<uint16_t> highest_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_NUMBERING_H_
