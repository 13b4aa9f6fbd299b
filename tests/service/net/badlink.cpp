#include "tests/service/net/badlink.h"

#include <algorithm>
#include <utility>

namespace wyltest {
namespace {

constexpr int kHeaders = 28;  // Of IP and UDP.

}  // namespace

void BadLink::carry(std::string_view packet, std::function<void(std::string_view packet)> arrive) {
  const std::chrono::duration<double, std::milli> late =
      quality_.jitter * std::uniform_real_distribution<>(0, 1)(chance_);
  auto delay = quality_.delay + std::chrono::duration_cast<Clock::duration>(late);
  if (quality_.kbps > 0) {
    const auto now = Clock::now();
    free_ = std::max(free_, now);
    if (free_ - now > quality_.queue) return;
    free_ += std::chrono::microseconds((packet.size() + kHeaders) * 8 * 1000 / quality_.kbps);
    if (!quality_.isPolicer) delay += free_ - now;
  }
  if (losses_.takesNext()) return;
  if (delay == Clock::duration::zero()) return arrive(packet);
  loop_.after(delay, [packet = std::string(packet), arrive = std::move(arrive)] { arrive(packet); });
}

}  // namespace wyltest
