#include "wyl/wylcommon/text/addresstext.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

TEST(AddressTextTest, TrimsBlanksAtBothEndsButNotATextOfBlanks) {
  const struct {
    const char* text;
    const char* trimmed;
  } cases[] = {{"  a b  ", "a b"}, {"ab ", "ab"}, {"\tab", "\tab"}, {"   ", "   "}, {"", ""}};
  for (const auto& c : cases) {
    std::string text = c.text;
    EXPECT_EQ(TrimString(text), c.trimmed);
  }
}

TEST(AddressTextTest, SplitsAtTheFirstDelimiterEvenIntoTheTextItself) {
  std::string left = "old", right = "a::b::c";
  EXPECT_FALSE(SplitByDelimiter(right, "|", left, right));
  EXPECT_EQ(left + " " + right, "old a::b::c");
  EXPECT_TRUE(SplitByDelimiter(right, "::", left, right));
  EXPECT_EQ(left + " " + right, "a b::c");
}

TEST(AddressTextTest, SplitsHostPortAndPath) {
  const struct {
    const char* address;
    const char* host;
    int port;
    const char* path;
  } cases[] = {
      {"h", "h", 80, "old"},      {"h:9000", "h", 9000, "old"}, {"h:9000/a/b", "h", 9000, "/a/b"},
      {"h/a", "h", 80, "/a"},     {"h/a:b", "h", 80, "/a:b"},   {"h:", "h", 80, "old"},
      {"h:x", "h", 0, "old"},     {"h:-1", "h", 0, "old"},      {"h:65535", "h", 65535, "old"},
      {"h:65536", "h", 0, "old"}, {"", "", 80, "old"},
  };
  for (const auto& c : cases) {
    std::string host, path = "old";
    int port = -1;
    SplitUrl(c.address, host, path, port);
    EXPECT_EQ(host, c.host) << c.address;
    EXPECT_EQ(port, c.port) << c.address;
    EXPECT_EQ(path, c.path) << c.address;
  }
}

TEST(AddressTextTest, SplitsWebSocketAddressesWithThePortOfTheirScheme) {
  const struct {
    const char* address;
    const char* host;
    int port;
    const char* path;
    bool secure;
  } cases[] = {
      {"wss://h/p", "h", 443, "/p", true}, {"ws://h:8080", "h", 8080, "old", false},
      {"wss://h:1/p", "h", 1, "/p", true}, {"ws://h/wss:", "h", 80, "/wss:", false},
      {"h:99", "h:99", 80, "old", false},  {"ws://", "", 80, "old", false},
  };
  for (const auto& c : cases) {
    std::string host, path = "old";
    int port = -1;
    bool secure = false;
    SplitWsUrl(c.address, host, path, port, secure);
    EXPECT_EQ(host, c.host) << c.address;
    EXPECT_EQ(port, c.port) << c.address;
    EXPECT_EQ(path, c.path) << c.address;
    EXPECT_EQ(secure, c.secure) << c.address;
  }
}

TEST(AddressTextTest, KnowsAWebSocketAddressByItsBeginning) {
  EXPECT_TRUE(IsWsUrl("ws://h"));
  EXPECT_TRUE(IsWsUrl("wss://h"));
  EXPECT_FALSE(IsWsUrl("news:80"));
}

}  // namespace
}  // namespace rtcimp
