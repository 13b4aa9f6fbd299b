#include "tests/service/media/reception.h"

#include <algorithm>
#include <utility>

#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

constexpr int kNoJitter = 0;

}  // namespace

void Reception::onPacket(uint16_t number) {
  const int64_t longNumber = numbers_.of(number);
  if (received_++ == 0) first_ = longNumber;
  highest_ = std::max(highest_, longNumber);
}

void Reception::onSenderReport(std::string_view report) {
  senderTime_ = readNumber(report.substr(10, 4));
  senderReportArrival_ = Clock::now();
}

std::string Reception::report(uint32_t ssrc) {
  const int64_t expected = highest_ - first_ + 1;
  const int64_t newlyExpected = expected - std::exchange(reportedExpected_, expected);
  const int64_t newlyLost = newlyExpected - (received_ - std::exchange(reportedReceived_, received_));
  const int64_t lostOf256 = newlyExpected > 0 ? std::clamp<int64_t>(256 * newlyLost / newlyExpected, 0, 255) : 0;

  using Delay = std::chrono::duration<int64_t, std::ratio<1, 65536>>;
  const auto delay = std::chrono::duration_cast<Delay>(Clock::now() - senderReportArrival_);
  return numberBytes(ssrc, 4) + numberBytes(lostOf256, 1) + numberBytes(expected - received_, 3) +
         numberBytes(highest_, 4) + numberBytes(kNoJitter, 4) + numberBytes(senderTime_, 4) +
         numberBytes(senderTime_ ? delay.count() : 0, 4);
}

}  // namespace wyltest
