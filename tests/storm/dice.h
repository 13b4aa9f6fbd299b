#ifndef TESTS_STORM_DICE_H_
#define TESTS_STORM_DICE_H_

#include <chrono>
#include <cstdint>
#include <random>
#include <vector>

namespace wyltest {

/// Chance that can be repeated. For one thread.
class Dice {
 public:
  explicit Dice(uint64_t seed) : numbers_(seed) {}

  /// From 0 to `count` - 1.
  int below(int count) { return static_cast<int>(numbers_() % static_cast<uint64_t>(count)); }
  bool oneIn(int count) { return below(count) == 0; }
  std::chrono::milliseconds upTo(int milliseconds) { return std::chrono::milliseconds(below(milliseconds + 1)); }

  template <typename Item>
  const Item& oneOf(const std::vector<Item>& items) {
    return items[below(static_cast<int>(items.size()))];
  }

 private:
  std::mt19937_64 numbers_;
};

}  // namespace wyltest

#endif  // TESTS_STORM_DICE_H_
