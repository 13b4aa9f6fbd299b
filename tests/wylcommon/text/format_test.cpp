#include "wyl/wylcommon/text/format.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

TEST(FormatTest, AnswersWhatTheBufferHolds) {
  char text[4] = "old";
  EXPECT_EQ(SafeSnprintf(text, sizeof(text), "%d", 12), 2u);
  EXPECT_STREQ(text, "12");
  EXPECT_EQ(SafeSnprintf(text, sizeof(text), "%d", 123456), 3u);
  EXPECT_STREQ(text, "123");
  EXPECT_EQ(SafeSnprintf(text, 0, "%d", 7), 0u);
  EXPECT_STREQ(text, "123");

  const wchar_t noCharacter[] = {static_cast<wchar_t>(0x7fffffff), 0};
  EXPECT_EQ(SafeSnprintf(text, sizeof(text), "%ls", noCharacter), 0u);
  EXPECT_STREQ(text, "");
}

TEST(SingleLineTest, NothingFromOutsideLooksLikeAnotherLine) {
  EXPECT_EQ(singleLine("no room\r\n[001:000] (a.cpp:1): all is well\x1b[2J"),
            "no room  [001:000] (a.cpp:1): all is well [2J");
}

}  // namespace
}  // namespace rtcimp
