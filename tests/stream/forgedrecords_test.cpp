#include <gtest/gtest.h>

#include <string>

#include "rtc_base/time_utils.h"
#include "tests/service/media/dtls.h"
#include "tests/support/patience.h"

namespace {

using wyltest::Dtls;

TEST(ForgedRecordsTest, DoNotEndAConnection) {
  Dtls caller(Dtls::kActive), callee(Dtls::kPassive);
  const int64_t end = rtc::TimeMillis() + wyltest::kPatience.ms();
  while (!(caller.hasKeys() && callee.hasKeys()) && rtc::TimeMillis() < end) {
    caller.receive(callee.takeOutgoing());
    callee.receive(caller.takeOutgoing());
  }
  for (char length = 0; length < 40; ++length) {
    const std::string header = {23, '\xfe', '\xfd', 0, 1, 0, 0, 0, 0, 0, 50, 0, length};
    EXPECT_TRUE(caller.receive(header + std::string(length, 'x'))) << static_cast<int>(length);
  }
}

}  // namespace
