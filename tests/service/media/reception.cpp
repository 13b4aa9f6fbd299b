#include "tests/service/media/reception.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

constexpr int kNoJitter = 0;

/// The share of lost packets means little before so many, and is wanted after this time anyway.
constexpr int64_t kManyPackets = 50;
constexpr std::chrono::seconds kReportInterval{1};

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

bool Reception::isReportDue() const {
  if (received_ == reportedReceived_) return false;
  return received_ - reportedReceived_ >= kManyPackets || Clock::now() - lastReport_ >= kReportInterval;
}

std::string Reception::report(uint32_t ssrc, double lossBehind) {
  lastReport_ = Clock::now();
  const int64_t expected = highest_ - first_ + 1;
  const int64_t newlyExpected = expected - std::exchange(reportedExpected_, expected);
  const int64_t newlyLost = newlyExpected - (received_ - std::exchange(reportedReceived_, received_));
  const double loss = newlyExpected > 0 ? std::max(0., static_cast<double>(newlyLost) / newlyExpected) : 0;
  const int64_t lostOf256 = std::lround(255 * (1 - (1 - loss) * (1 - lossBehind)));

  using Delay = std::chrono::duration<int64_t, std::ratio<1, 65536>>;
  const auto delay = std::chrono::duration_cast<Delay>(Clock::now() - senderReportArrival_);
  return numberBytes(ssrc, 4) + numberBytes(lostOf256, 1) + numberBytes(expected - received_, 3) +
         numberBytes(highest_, 4) + numberBytes(kNoJitter, 4) + numberBytes(senderTime_, 4) +
         numberBytes(senderTime_ ? delay.count() : 0, 4);
}

}  // namespace wyltest
