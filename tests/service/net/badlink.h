#ifndef TESTS_SERVICE_NET_BADLINK_H_
#define TESTS_SERVICE_NET_BADLINK_H_

#include <chrono>
#include <functional>
#include <random>
#include <string>
#include <string_view>

#include "tests/service/net/eventloop.h"
#include "tests/support/losses.h"

namespace wyltest {

/// What a link does to packets that it carries. A new one is perfect.
struct LinkQuality {
  std::chrono::milliseconds delay{0};
  std::chrono::milliseconds jitter{0};  ///< Each packet takes up to so much longer, and may be overtaken.
  double loss = 0;                      ///< The share of packets that get lost, from 0 to 1.
  int burst = 1;                        ///< So many get lost together.
  int kbps = 0;                         ///< What it carries in a second; 0 for as much as there is.
  /// So much waits where it is narrow; what comes on top gets lost.
  std::chrono::milliseconds queue{300};
  /// Nothing waits: what would have to goes on at once, or gets lost.
  bool isPolicer = false;
  unsigned seed = 1;  ///< Chooses which packets get lost.
};

/// One direction of a link, on the loop's thread.
class BadLink {
 public:
  BadLink(EventLoop& loop, const LinkQuality& quality)
      : loop_(loop), quality_(quality), losses_(quality.loss, quality.burst, quality.seed), chance_(quality.seed) {}

  /// From the next packet on.
  void change(const LinkQuality& quality) {
    quality_ = quality;
    losses_ = Losses(quality.loss, quality.burst, quality.seed);
  }

  /// Calls `arrive` with the packet: at once when nothing delays it, later, or never.
  void carry(std::string_view packet, std::function<void(std::string_view packet)> arrive);

 private:
  using Clock = std::chrono::steady_clock;

  EventLoop& loop_;
  LinkQuality quality_;
  Losses losses_;
  std::mt19937 chance_;
  Clock::time_point free_;  // When what was sent before is through the narrow part.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_BADLINK_H_
