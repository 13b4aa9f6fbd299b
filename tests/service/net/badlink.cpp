#include "tests/service/net/badlink.h"

#include <chrono>
#include <string>
#include <utility>

namespace wyltest {

void BadLink::carry(std::string_view packet, std::function<void(std::string_view packet)> arrive) {
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  const auto time = link_.carry(packet.size(), std::chrono::duration_cast<Link::Time>(now));
  if (!time) return;
  if (*time == Link::Time(0)) return arrive(packet);
  loop_.after(*time, [packet = std::string(packet), arrive = std::move(arrive)] { arrive(packet); });
}

}  // namespace wyltest
