#include "wyl/wylcommon/offered/timetext.h"

#include <gmock/gmock.h>

namespace rtcbase {
namespace {

using Time = std::pair<int64_t, int64_t>;

TEST(TimeTextTest, NormalizesToWholeSecondsAndOneSign) {
  const struct {
    Time time, normalized;
  } cases[] = {{{1, -1}, {0, 999999}},         {{0, 2500000}, {2, 500000}}, {{-1, 500000}, {0, -500000}},
               {{-3, 1500000}, {-1, -500000}}, {{0, -1}, {0, -1}},          {{5, 7}, {5, 7}}};
  for (const auto& c : cases) {
    Time time = c.time;
    NormalizeTimeval(time);
    EXPECT_EQ(time, c.normalized);
  }
}

TEST(TimeTextTest, StampsTheLocalTime) { EXPECT_THAT(LocalTimeStamp(), testing::MatchesRegex("20[0-9]{6}_[0-9]{6}")); }

}  // namespace
}  // namespace rtcbase
