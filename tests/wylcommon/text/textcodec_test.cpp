#include "wyl/wylcommon/text/textcodec.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace std::string_literals;

namespace rtcbase {
namespace {

struct Case {
  std::string source, coded;
};

TEST(TextCodecTest, EscapesForFileNamesAndBack) {
  for (const auto& [source, escaped] : {Case{"50%", "50%25"}, Case{"../a b", "..%2fa b"}, Case{"a\0b"s, "a%00b"}}) {
    EXPECT_EQ(s_transform(source, escape, EscapeCharset(), '%'), escaped);
    EXPECT_EQ(s_transform(escaped, unescape, '%'), source);
  }
  EXPECT_EQ(s_transform("%4%zz%41", unescape, '%'), "%4%zzA");
  EXPECT_EQ(filename_safe_char('a'), 'a');
  for (char c : "/:\n\x80"s) EXPECT_EQ(filename_safe_char(c), '_');
}

TEST(TextCodecTest, PutsPrefixesInFrontAndTakesThemOff) {
  EXPECT_EQ(s_transform("a,b\\", prefix_escape, ",", '\\'), "a\\,b\\\\");
  EXPECT_EQ(s_transform("a\\,b\\\\\\", prefix_unescape, '\\'), "a,b\\\\");
}

TEST(TextCodecTest, EncodesUrls) {
  EXPECT_EQ(s_transform("a b&c\xc3\xa9~", url_encode), "a%20b%26c\xc3\xa9~");
  EXPECT_EQ(s_transform("a+b%41%c3%C3%4", url_decode), "a bA\xc3\xc3%4");
  EXPECT_EQ(url_encode(nullptr, 0, "abcd", 4), 13u);
  EXPECT_EQ(url_decode(nullptr, 0, "abcd", 4), 5u);
}

TEST(TextCodecTest, EncodesEntities) {
  EXPECT_EQ(s_transform("<'\xc3\xa9\xff\">&", html_entity_encode), "&lt;&#39;&#233;&#255;&quot;&gt;&amp;");
  EXPECT_EQ(s_transform("<'\xc3\xa9\">&", xml_entity_encode), "&lt;&apos;\xc3\xa9&quot;&gt;&amp;");
}

TEST(TextCodecTest, DecodesEntitiesUpToTheFirstThatItDoesNotKnow) {
  const Case cases[] = {
      {"&lt;&apos;&#233;&#xE9;&amp;lt;", "<'\xc3\xa9\xc3\xa9&lt;"},
      {"a&b", "a"},
      {"a&b;c", "a"},
      {"a&amp", "a"},
      {"a&", "a"},
      {"a&#;", "a"},
      {"a&#-1;", "a"},
      {"a&#x200000;", "a"},
      {"a&#99999999999;", "a"},
  };
  for (const auto& [source, decoded] : cases) EXPECT_EQ(s_transform(source, html_entity_decode), decoded) << source;
}

TEST(TextCodecTest, WritesOnlyWhatFitsWholeAndAlwaysANul) {
  const struct {
    size_t size;
    const char* written;
  } cases[] = {{0, "#######"}, {1, ""}, {2, "a"}, {4, "a"}, {5, "a%20"}, {6, "a%20b"}, {7, "a%20b"}};
  for (const auto& c : cases) {
    char buffer[] = "#######";
    EXPECT_EQ(url_encode(buffer, c.size, "a b", 3), c.size ? strlen(c.written) : 0);
    EXPECT_STREQ(buffer, c.written);
    if (c.size) EXPECT_EQ(std::string(buffer + c.size), std::string(7 - c.size, '#'));
  }
  std::string value;
  EXPECT_EQ(transform(value, 3, "a b", url_encode), 1u);
  EXPECT_EQ(value, "a");
}

TEST(TextCodecTest, EveryCoderAnswersTheSizeItNeeds) {
  const std::string all = "'\"&\xf7\xbf\xbf\xbf\xff\xff";
  EXPECT_EQ(s_transform(all, html_entity_encode), "&#39;&quot;&amp;&#2097151;&#255;&#255;");
  EXPECT_EQ(s_transform("\"\"", xml_entity_encode), "&quot;&quot;");
  EXPECT_EQ(s_transform("%%", escape, "", '%'), "%25%25");
  EXPECT_EQ(s_transform("%%", prefix_escape, "", '%'), "%%%%");
}

TEST(TextCodecTest, WritesBytesAsHex) {
  EXPECT_EQ(to_hex_string("\x01\xab"), "01ab");
  EXPECT_EQ(to_hex_string_delimited("\x01\xab", ':'), "01:ab");
  EXPECT_EQ(to_hex_string(""), "");
  EXPECT_EQ(s_transform("\x01\xab", to_hex), "01ab");
  EXPECT_EQ(s_transform("\x01\xab", to_hex_delimited, ':'), "01:ab");

  char buffer[6] = "#####";
  EXPECT_EQ(to_hex(buffer, 4, "\x01\xab", 2), 0u);
  EXPECT_STREQ(buffer, "#####");
  EXPECT_EQ(to_hex(buffer, 5, "\x01\xab", 2), 4u);
  EXPECT_EQ(to_hex_delimited(buffer, 5, "\x01\xab", 2, ':'), 0u);
  EXPECT_EQ(to_hex_delimited(buffer, 6, "\x01\xab", 2, ':'), 5u);
  EXPECT_STREQ(buffer, "01:ab");
}

TEST(TextCodecTest, ReadsOnlyWholeBytesOfHexDigits) {
  EXPECT_EQ(s_transform("01aBFf", from_hex), "\x01\xab\xff");
  EXPECT_EQ(s_transform("01:aB", from_hex_delimited, ':'), "\x01\xab");
  for (const char* text : {"", "1", "012", "0g", "-1", "01:ab", "0x"})
    EXPECT_EQ(s_transform(text, from_hex), "") << text;
  for (const char* text : {"01ab", "01:a", "01:", "01-ab"}) {
    EXPECT_EQ(s_transform(text, from_hex_delimited, ':'), "") << text;
  }
  char buffer[2];
  EXPECT_EQ(from_hex(buffer, 2, "01ab", 4), 2u);
  EXPECT_EQ(from_hex(buffer, 1, "01ab", 4), 0u);
}

TEST(TextCodecTest, CodesUtf8OfEveryLength) {
  const struct {
    std::string text;
    uint32_t codePoint;
  } cases[] = {{"\x7f", 0x7f},
               {"\xc2\x80", 0x80},
               {"\xdf\xbf", 0x7ff},
               {"\xe0\xa0\x80", 0x800},
               {"\xef\xbf\xbf", 0xffff},
               {"\xf0\x90\x80\x80", 0x10000},
               {"\xf7\xbf\xbf\xbf", 0x1fffff}};
  for (const auto& c : cases) {
    uint32_t codePoint = 0;
    EXPECT_EQ(utf8_decode(c.text.data(), c.text.size(), codePoint), c.text.size());
    EXPECT_EQ(codePoint, c.codePoint);
    EXPECT_EQ(utf8_decode(c.text.data(), c.text.size() - 1, codePoint), 0u);
    char buffer[4];
    EXPECT_EQ(std::string(buffer, utf8_encode(buffer, sizeof(buffer), c.codePoint)), c.text);
    EXPECT_EQ(utf8_encode(buffer, c.text.size() - 1, c.codePoint), 0u);
  }
  uint32_t codePoint = 0;
  for (const char* invalid : {"\x80", "\xc3(", "\xf8\x80\x80\x80\x80"}) {
    EXPECT_EQ(utf8_decode(invalid, strlen(invalid), codePoint), 0u);
  }
}

}  // namespace
}  // namespace rtcbase
