#ifndef TESTS_SUPPORT_LOSSES_H_
#define TESTS_SUPPORT_LOSSES_H_

#include <random>

namespace wyltest {

/// Which packets of a link get lost: always the same ones for a seed.
class Losses {
 public:
  /// From 0 to 1 of all packets, and so many each time that it happens.
  explicit Losses(double share, int burst = 1, unsigned seed = 1)
      : burst_(burst), begins_(share / (burst * (1 - share) + share)), chance_(seed) {}

  bool takesNext() {
    if (left_ == 0 && std::uniform_real_distribution<>(0, 1)(chance_) < begins_) left_ = burst_;
    return left_ > 0 && left_-- > 0;
  }

 private:
  int burst_;
  double begins_;  // A burst, with any packet.
  int left_ = 0;   // Of the present one.
  std::mt19937 chance_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_LOSSES_H_
