#ifndef TESTS_SERVICE_MEDIA_RECEPTION_H_
#define TESTS_SERVICE_MEDIA_RECEPTION_H_

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

#include "tests/service/media/longnumber.h"

namespace wyltest {

/// How a stream arrives, for its sender to know (RFC 3550, section 6.4). Jitter is left out: it would take the clock
/// rate, which nobody tells this server.
class Reception {
 public:
  void onPacket(uint16_t number);
  void onSenderReport(std::string_view report);

  bool hasBegun() const { return received_ > 0; }
  /// Whether enough came since the last report to say something.
  bool isReportDue() const;
  /// What a receiver report says about the stream. To its own losses it adds those that happen behind this server.
  std::string report(uint32_t ssrc, double lossBehind);

 private:
  using Clock = std::chrono::steady_clock;

  LongNumber numbers_;
  int64_t first_ = 0;
  int64_t highest_ = 0;
  int64_t received_ = 0;
  int64_t reportedExpected_ = 0;
  int64_t reportedReceived_ = 0;

  Clock::time_point lastReport_;

  uint32_t senderTime_ = 0;
  Clock::time_point senderReportArrival_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_RECEPTION_H_
