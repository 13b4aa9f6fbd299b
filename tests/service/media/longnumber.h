#ifndef TESTS_SERVICE_MEDIA_LONGNUMBER_H_
#define TESTS_SERVICE_MEDIA_LONGNUMBER_H_

#include <cstdint>
#include <optional>

namespace wyltest {

/// Makes numbers that go on out of those of 16 bits, which begin again at 0.
class LongNumber {
 public:
  int64_t of(uint16_t number) {
    if (!last_) last_ = number;
    *last_ += static_cast<int16_t>(number - static_cast<uint16_t>(*last_));
    return *last_;
  }

 private:
  std::optional<int64_t> last_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_LONGNUMBER_H_
