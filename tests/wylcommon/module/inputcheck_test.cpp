#include "wyl/wylcommon/module/inputcheck.h"

#include <gmock/gmock.h>

#include <limits>

#include "tests/support/loggedlines.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

using testing::SizeIs;

TEST(InputCheckTest, LogsARefusalUnderTheNameOfTheCheck) {
  const wyltest::LoggedLines log;
  EXPECT_EQ(InputStringArgValid("room", "user"), WYL_Success);
  EXPECT_EQ(InputPointArgValid(this), WYL_Success);
  EXPECT_THAT(log.with(""), SizeIs(0));

  EXPECT_EQ(InputStringArgValid("room", ""), WYL_Error_Invalid_Arg);
  EXPECT_EQ(InputPointArgValid(this, 0), WYL_Error_Invalid_Arg);
  EXPECT_THAT(log.with(": InputStringArgValid: Input string is invalid, it's empty.\n"), SizeIs(1));
  EXPECT_THAT(log.with(": InputPointArgValid: Input point is invalid, it's NULL.\n"), SizeIs(1));
}

TEST(InputCheckTest, RangesIncludeTheirBoundsAndNoNaN) {
  const wyltest::LoggedLines log;
  EXPECT_EQ(InputValueRange(5, 5, 5), WYL_Success);
  EXPECT_EQ(InputValueRange(4, 5, 6), WYL_Error_Invalid_Arg);
  EXPECT_EQ(InputValueRange(0.2f, 0.2f, 10.0f), WYL_Success);
  EXPECT_EQ(InputValueRange(0.1f, 0.2f, 10.0f), WYL_Error_Invalid_Arg);
  EXPECT_EQ(InputValueRange(std::numeric_limits<float>::quiet_NaN(), 0.2f, 10.0f), WYL_Error_Invalid_Arg);
  EXPECT_THAT(log.with("InputValueRange: Input value out of range.val = 4, it must between 5 to 6 .\n"), SizeIs(1));
  EXPECT_THAT(log.with("InputValueRange: Input value out of range.val = 0.1, it must between 0.2 to 10 .\n"),
              SizeIs(1));
}

TEST(InputCheckTest, UserIdsHaveNoBraces) {
  EXPECT_EQ(UserIdIsInvalid(" "), WYL_Success);
  for (const char* id : {"", "a{b", "}"}) EXPECT_EQ(UserIdIsInvalid(id), WYL_Error_Invalid_Arg) << id;
}

}  // namespace
}  // namespace rtcimp
