#include "wyl/wylcommon/text/textsplit.h"

#include <gmock/gmock.h>

namespace rtcbase {
namespace {

using testing::ElementsAre;

class TextSplitTest : public testing::Test {
 protected:
  std::vector<std::string> fields_{"old"};
};

TEST_F(TextSplitTest, FieldsMayBeEmptyAndTokensMayNot) {
  EXPECT_EQ(split_fields(",a,,b", ',', fields_), 4u);
  EXPECT_THAT(fields_, ElementsAre("", "a", "", "b"));
  EXPECT_EQ(split_fields("", ',', fields_), 1u);
  EXPECT_THAT(fields_, ElementsAre(""));

  EXPECT_EQ(split_tokens(",a,,b,", ',', fields_), 2u);
  EXPECT_EQ(split_tokens_append("c", ',', fields_), 3u);
  EXPECT_THAT(fields_, ElementsAre("a", "b", "c"));
  EXPECT_EQ(split_tokens("", ',', fields_), 0u);
}

TEST_F(TextSplitTest, MarkedTextIsOneField) {
  const struct {
    const char* text;
    std::vector<std::string> fields;
  } cases[] = {
      {"a b 'c d' e 'f g'", {"a", "b", "c d", "e", "f g"}},
      {"'a b'", {"a b"}},
      {"ab'c'", {"ab", "c"}},
      {"a '' 'b c", {"a", "", "'b", "c"}},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(split_tokens_marked(c.text, ' ', '\'', '\'', fields_), c.fields.size()) << c.text;
    EXPECT_EQ(fields_, c.fields) << c.text;
  }
}

TEST_F(TextSplitTest, TakesTheFirstTokenOffATextInPlace) {
  std::string token, rest = "a,,b";
  EXPECT_TRUE(split_first(rest, ',', token, rest));
  EXPECT_EQ(token + " " + rest, "a b");
  EXPECT_FALSE(split_first(rest, ',', token, rest));
  EXPECT_EQ(token + " " + rest, "a b");
  EXPECT_TRUE(split_first("c,", ',', token, rest));
  EXPECT_EQ(token + " " + rest, "c ");
}

}  // namespace
}  // namespace rtcbase
