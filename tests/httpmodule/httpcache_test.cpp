#include "wyl/httpmodule/httpcache.h"

#include <gmock/gmock.h>

#include <ctime>
#include <filesystem>

#include "tests/httpmodule/requesttest.h"
#include "tests/support/folder.h"
#include "wyl/wylcommon/options/rtcoption.h"

namespace rtcbase {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::Optional;
using testing::SizeIs;
using wyltest::ScriptedServer;

size_t filesIn(const std::string& folder) {
  return std::distance(std::filesystem::recursive_directory_iterator(folder), {});
}

TEST(DiskCacheTest, KeepsTheNewestAndStaysInItsFolder) {
  const wyltest::Folder folder;
  const std::string ids[] = {"a", "../../b", "/etc/passwd", std::string(1000, 'c'), std::string("\0%", 2)};
  {
    DiskCache cache(folder.path("cache"), 1000);
    for (const std::string& id : ids) ASSERT_TRUE(cache.WriteResource(id, {"head of " + id.substr(0, 9), "body"}));
    EXPECT_EQ(filesIn(folder.path("")), 1 + 2 * std::size(ids)) << "the folder, and two files for each";
  }
  DiskCache cache(folder.path("cache"), 1000);
  for (const std::string& id : ids) EXPECT_THAT(cache.ReadResource(id, 0), Optional("head of " + id.substr(0, 9)));
  EXPECT_EQ(cache.ReadResource("a", 2), std::nullopt);
  EXPECT_FALSE(cache.WriteResource("a", {std::string(1001, 'x')}));
  EXPECT_EQ(cache.ReadResource("a", 0), std::nullopt) << "what it was before is no longer true";

  ASSERT_TRUE(cache.WriteResource("large", {std::string(980, 'x')}));
  EXPECT_LE(cache.totalSize(), 1000u);
  EXPECT_NE(cache.ReadResource("large", 0), std::nullopt);
  cache.Purge();
  EXPECT_EQ(cache.totalSize(), 0u);
  EXPECT_EQ(filesIn(folder.path("")), 1u);
}

TEST(HttpCacheTest, ReadsDates) {
  EXPECT_THAT(readHttpDate("Sun, 06 Nov 1994 08:49:37 GMT"), Optional(784111777));
  for (const char* const text : {"", "0", "Sun, 06 Foo 1994 08:49:37 GMT", "Sunday, 06-Nov-94 08:49:37 GMT"}) {
    EXPECT_EQ(readHttpDate(text), std::nullopt) << text;
  }
}

class CachedRequestTest : public RequestTest {
 protected:
  CachedRequestTest() { rtcimp::RTCOption::Instance()->setTempDir(folder_.path("")); }

  static std::string now() {
    char text[64];
    const time_t time = std::time(nullptr);
    tm parts{};
    strftime(text, sizeof(text), "%a, %d %b %Y %H:%M:%S GMT", gmtime_r(&time, &parts));
    return text;
  }
  static std::string reply(const std::string& headers, const std::string& body) {
    return "HTTP/1.1 200 OK\r\nDate: " + now() + "\r\n" + headers + "Content-Length: " + std::to_string(body.size()) +
           "\r\n\r\n" + body;
  }
  /// How many requests reach the server of three for the same, where the second reply is "new".
  size_t requestsFor(const std::string& headers, const std::string& ownHeader = "") {
    const ScriptedServer server({{{reply(headers, "old")}, {reply(headers, "new")}}});
    for (int i = 0; i < 3; ++i) {
      const Request request = requestTo(server, "/file");
      if (!ownHeader.empty()) request->set_header("Cache-Control", ownHeader);
      EXPECT_THAT(finished(request)->response(), testing::AnyOf("old", "new"));
    }
    return server.requests().size();
  }

  const wyltest::Folder folder_;
};

TEST_F(CachedRequestTest, FetchesOnlyWhatIsNotKeptOrNoLongerGood) {
  EXPECT_EQ(requestsFor("Cache-Control: public, max-age=100\r\n"), 1u);
  EXPECT_EQ(requestsFor("Expires: Sun, 06 Nov 2094 08:49:37 GMT\r\n"), 1u);
  EXPECT_EQ(requestsFor("Expires: 0\r\n"), 3u);
  EXPECT_EQ(requestsFor("Cache-Control: max-age=100, no-store\r\n"), 3u);
  EXPECT_EQ(requestsFor("Cache-Control: max-age=100, private\r\n"), 3u);
  EXPECT_EQ(requestsFor("Cache-Control: max-age=100\r\nVary: Cookie\r\n"), 3u);
  EXPECT_EQ(requestsFor("Cache-Control: max-age=100\r\n", "no-store"), 3u);
  EXPECT_EQ(requestsFor(""), 3u);
}

TEST_F(CachedRequestTest, AsksWhetherAnOldReplyIsStillTrue) {
  const ScriptedServer server(
      {{{reply("ETag: \"1\"\r\n", "one")}, {"HTTP/1.1 304 Same\r\n\r\n"}, {reply("ETag: \"2\"\r\n", "two")}}});
  for (const char* const body : {"one", "one", "two"}) {
    const Request request = finished(requestTo(server, "/file"));
    EXPECT_EQ(request->getSCode(), 200);
    EXPECT_EQ(request->response(), body);
  }
  ASSERT_THAT(server.requests(), SizeIs(3));
  EXPECT_THAT(server.requests()[0], Not(HasSubstr("If-None-Match")));
  EXPECT_THAT(server.requests()[2], HasSubstr("\r\nIf-None-Match: \"1\"\r\n"));
}

}  // namespace
}  // namespace rtcbase
