#ifndef TESTS_SUPPORT_VOICE_H_
#define TESTS_SUPPORT_VOICE_H_

#include <cmath>
#include <cstdint>
#include <numbers>
#include <random>

namespace wyltest {

/// Says "a a a a", with a pause now and then. Codecs take it for speech.
class Voice {
 public:
  static constexpr int kSampleRate = 48'000;

  int16_t nextSample() {
    const double second = static_cast<double>(sample_++) / kSampleRate;
    const double loudness = std::fmod(second, 3) < 2.7 ? 0.2 + std::abs(std::sin(kTurn * 2 * second)) : 0;
    pulse_ += (130 + 30 * std::sin(kTurn * 0.7 * second)) / kSampleRate;
    const bool isPulse = pulse_ >= 1;
    if (isPulse) pulse_ -= 1;
    const double breath = std::uniform_real_distribution<>(-0.03, 0.03)(chance_);
    double sound = 0;
    for (Formant& formant : formants_) sound += formant.colour(loudness * (isPulse + breath));
    return static_cast<int16_t>(6000 * sound);
  }

 private:
  static constexpr double kTurn = 2 * std::numbers::pi;

  /// Rings at a frequency.
  struct Formant {
    double frequency;
    double last = 0, beforeLast = 0;

    double colour(double sound) {
      constexpr double kRinging = 0.99;
      const double slope = 2 * kRinging * std::cos(kTurn * frequency / kSampleRate);
      const double now =
          sound * std::sin(kTurn * frequency / kSampleRate) + slope * last - kRinging * kRinging * beforeLast;
      beforeLast = last;
      return last = now;
    }
  };

  int64_t sample_ = 0;
  double pulse_ = 0;
  std::minstd_rand chance_;
  Formant formants_[3] = {{700}, {1200}, {2500}};
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_VOICE_H_
