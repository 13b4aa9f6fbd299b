#ifndef TESTS_SUPPORT_LINK_H_
#define TESTS_SUPPORT_LINK_H_

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstddef>
#include <optional>
#include <random>
#include <tuple>

#include "tests/support/losses.h"

namespace wyltest {

/// What a link does to packets that it carries. A new one is perfect.
struct LinkQuality {
  std::chrono::milliseconds delay{0};
  std::chrono::milliseconds jitter{0};  ///< Each packet takes up to so much longer, and may be overtaken.
  double loss = 0;                      ///< The share of packets that get lost, from 0 to 1.
  int burst = 1;                        ///< So many get lost together.
  int kbps = 0;                         ///< What it carries in a second; 0 for as much as there is.
  int mostKbps = 0;                     ///< If this is more, what it carries wanders between the two.
  /// So much waits where it is narrow; what comes on top gets lost.
  std::chrono::milliseconds queue{300};
  /// Nothing waits: what would have to goes on at once, or gets lost.
  bool isPolicer = false;
  std::chrono::milliseconds atOnce{0};  ///< What comes out within such a time comes out at its end, all of it at once.
  unsigned seed = 1;                    ///< Chooses which packets get lost.
};

/// One direction of a link. Time is what its user says it is.
class Link {
 public:
  using Time = std::chrono::microseconds;

  explicit Link(const LinkQuality& quality)
      : quality_(quality),
        losses_(quality.loss, quality.burst, quality.seed),
        chance_(quality.seed),
        wandering_(quality.seed) {}

  /// From the next packet on. Losses go on as they were, unless they change: a way may get longer every few packets.
  void change(const LinkQuality& quality) {
    const auto losses = [](const LinkQuality& q) { return std::tuple(q.loss, q.burst, q.seed); };
    if (losses(quality) != losses(quality_)) losses_ = Losses(quality.loss, quality.burst, quality.seed);
    quality_ = quality;
  }

  /// How long this packet is under way; nothing when it gets lost.
  std::optional<Time> carry(size_t bytes, Time now) {
    const std::chrono::duration<double, std::milli> late =
        quality_.jitter * std::uniform_real_distribution<>(0, 1)(chance_);
    Time out = now;
    if (quality_.kbps > 0) {
      free_ = std::max(free_, now);
      if (free_ - now > quality_.queue) return std::nullopt;
      free_ += Time(static_cast<int64_t>((bytes + kHeaders) * 8 * 1000 / rate(now)));
      if (!quality_.isPolicer) out = free_;
    }
    if (losses_.takesNext()) return std::nullopt;
    if (quality_.atOnce > Time(0)) out += quality_.atOnce - out % quality_.atOnce;
    return out - now + quality_.delay + std::chrono::duration_cast<Time>(late);
  }

 private:
  static constexpr size_t kHeaders = 28;  // Of IP and UDP.

  /// In kbit/s.
  double rate(Time now) {
    if (quality_.mostKbps <= quality_.kbps) return quality_.kbps;
    constexpr std::chrono::milliseconds kStep{250};
    for (wanderedAt_ = std::max(wanderedAt_, now - 4 * kStep); now - wanderedAt_ >= kStep; wanderedAt_ += kStep) {
      place_ = std::clamp(place_ + std::normal_distribution<>(0, 0.1)(wandering_), 0., 1.);
    }
    return quality_.kbps * std::pow(static_cast<double>(quality_.mostKbps) / quality_.kbps, place_);
  }

  LinkQuality quality_;
  Losses losses_;
  std::mt19937 chance_;
  std::mt19937 wandering_;  // Of the rate: the same for everybody, whatever he sends.
  Time free_{0};            // When what was sent before is through the narrow part.
  double place_ = 0.5;      // Of the rate, between the lowest and the highest.
  Time wanderedAt_ = Time(0);
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_LINK_H_
