#include "wyl/httpmodule/httpreplyreader.h"

#include <gmock/gmock.h>

#include "tests/support/foreignuser.h"

namespace rtcbase {
namespace {

using State = HttpReplyReader::State;

/// Reads a reply in pieces of that size, and then the end of the connection.
HttpReplyReader read(std::string_view text, size_t pieceSize, bool isForHead = false) {
  HttpReplyReader reader(isForHead);
  for (; !text.empty(); text.remove_prefix(std::min(text.size(), pieceSize))) reader.read(text.substr(0, pieceSize));
  if (reader.state() == State::reading) reader.end();
  return reader;
}

TEST(HttpReplyReaderTest, ReadsRepliesHoweverTheyAreCut) {
  const struct {
    std::string text;
    int code;
    std::string body;
    bool isReusable;
    bool isForHead = false;
  } replies[] = {
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nab\ncd", 200, "ab\ncd", true},
      {"HTTP/1.1 404\ncontent-length:2\n\nno", 404, "no", true},
      {"HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n", 200, "", true},
      {"HTTP/1.1 200 OK\r\n\r\nuntil the end", 200, "until the end", false},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\nA;x=y\r\n0123456789\r\n2\r\nab\r\n0\r\nTrailer: x\r\n\r\n",
       200, "0123456789ab", true},
      {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\nTransfer-Encoding: Chunked\r\n\r\n1\r\na\r\n0\r\n\r\n", 200, "a",
       false},
      {"HTTP/1.1 100 Continue\r\nContent-Length: 7\r\n\r\nHTTP/1.1 201 Created\r\nContent-Length: 1\r\n\r\na", 201, "a",
       true},
      {"HTTP/1.1 204 No Content\r\n\r\n", 204, "", true},
      {"HTTP/1.1 304 Not Modified\r\nContent-Length: 5\r\n\r\n", 304, "", true},
      {"HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\n", 200, "", true, /*isForHead=*/true},
      {"HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 1\r\n\r\na", 200, "a", false},
      {"HTTP/1.0 200 OK\r\nContent-Length: 1\r\n\r\na", 200, "a", false},
      {"HTTP/1.0 200 OK\r\nConnection: keep-alive\r\nContent-Length: 1\r\n\r\na", 200, "a", true},
      {"HTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\nabc", 200, "a", false},
      {"HTTP/1.1 200 OK\r\nX-Long: a\r\n  b\r\nContent-Length: 1\r\n\r\na", 200, "a", true},
  };
  for (const auto& expected : replies) {
    for (const size_t pieceSize : {expected.text.size(), size_t{1}, size_t{7}}) {
      SCOPED_TRACE(testing::Message() << pieceSize << " bytes at a time: " << expected.text);
      const HttpReplyReader reader = read(expected.text, pieceSize, expected.isForHead);
      EXPECT_EQ(reader.state(), State::complete);
      EXPECT_EQ(reader.reply().code, expected.code);
      EXPECT_EQ(reader.reply().body, expected.body);
      EXPECT_EQ(reader.isReusable(), expected.isReusable);
    }
  }
}

TEST(HttpReplyReaderTest, KnowsHeadersInCapitalsInEveryLanguage) {
  const wyltest::ForeignUser turkish("tr_TR");
  EXPECT_TRUE(read("HTTP/1.1 200 OK\r\nTRANSFER-ENCODING: CHUNKED\r\n\r\n1\r\na\r\n0\r\n\r\n", 100).isReusable());
}

TEST(HttpReplyReaderTest, RefusesWhatIsNoReply) {
  const std::string length = "HTTP/1.1 200 OK\r\nContent-Length: ";
  const std::string chunked = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n";
  const std::string replies[] = {
      "",
      "\r\n",
      "SSH-2.0-OpenSSH_9.2\r\n",
      "HTTP/2 200 OK\r\n\r\n",
      "HTTP/1.1 20 OK\r\n\r\n",
      "HTTP/1.1 2000\r\n\r\n",
      "HTTP/1.1 -20 OK\r\n\r\n",
      "HTTP/1.1 200 OK\r\nno header\r\n\r\n",
      length + "5\r\n\r\nabcd",
      length + "-1\r\n\r\n",
      length + "0x1\r\n\r\na",
      length + "99999999999999999999\r\n\r\n",
      length + "1\r\nContent-Length: 2\r\n\r\nab",
      "HTTP/1.1 200 OK\r\nTransfer-Encoding: gzip\r\n\r\n",
      chunked + "\r\n",
      chunked + "g\r\n",
      chunked + "2\r\nabc\r\n0\r\n\r\n",
      chunked + "1\r\na\r\n",
      chunked + "fffffffffffffffff\r\n",
  };
  for (const std::string& text : replies) {
    SCOPED_TRACE(text);
    const HttpReplyReader reader = read(text, 1);
    EXPECT_EQ(reader.state(), State::failed);
    EXPECT_FALSE(reader.reply().isComplete);
    EXPECT_EQ(reader.reply().body, "");
  }
}

TEST(HttpReplyReaderTest, StopsAtItsLimits) {
  const std::string begin = "HTTP/1.1 200 OK\r\nX: ";
  const std::string end = "\r\nContent-Length: 0\r\n\r\n";
  const size_t room = HttpReplyReader::kMaxHead - begin.size() - end.size();
  EXPECT_EQ(HttpReplyReader().read(begin + std::string(room, 'x') + end), State::complete);
  EXPECT_EQ(HttpReplyReader().read(begin + std::string(room + 1, 'x') + end), State::failed);
  EXPECT_EQ(HttpReplyReader().read(std::string(HttpReplyReader::kMaxHead + 1, 'x')), State::failed);

  const std::string tooMuch(HttpReplyReader::kMaxBody + 1, 'x');
  EXPECT_EQ(HttpReplyReader().read("HTTP/1.1 200 OK\r\n\r\n" + tooMuch), State::failed);
  EXPECT_EQ(HttpReplyReader().read("HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(tooMuch.size()) + "\r\n\r\n"),
            State::failed);
  EXPECT_EQ(HttpReplyReader().read("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n1\r\na\r\n4000000\r\n"),
            State::failed);
}

}  // namespace
}  // namespace rtcbase
