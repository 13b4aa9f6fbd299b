#include "tests/service/net/badlink.h"

#include <chrono>
#include <string>
#include <utility>

namespace wyltest {

void BadLink::carry(std::string_view packet, std::function<void(std::string_view packet)> arrive) {
  const auto now = std::chrono::time_point_cast<Link::Time>(std::chrono::steady_clock::now());
  const auto time = link_.carry(packet.size(), now.time_since_epoch());
  if (!time) return;
  if (*time == Link::Time(0)) return arrive(packet);
  loop_.at(now + *time, [packet = std::string(packet), arrive = std::move(arrive)] { arrive(packet); });
}

}  // namespace wyltest
