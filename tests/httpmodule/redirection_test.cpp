#include <gmock/gmock.h>

#include <utility>

#include "tests/httpmodule/requesttest.h"
#include "wyl/httpmodule/httpclient.h"

namespace rtcbase {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;
using testing::StartsWith;
using wyltest::ok;
using wyltest::ScriptedServer;
using Redirects = HttpRequest::Redirects;

TEST(HttpRequestTest, GoesWhereAnUrlLeads) {
  constexpr std::pair<const char*, const char*> kPlaces[] = {
      {"https://b.test", "https b.test 443 /"},
      {"HTTP://b.test/", "http b.test 80 /"},
      {"http://b.test:81?x#part", "http b.test 81 /?x"},
      {"http://user:word@[2001:db8::1]:8080/a/b", "http 2001:db8::1 8080 /a/b"},
      {"//b.test/c", "https b.test 443 /c"},
      {"/c", "https a.test 8443 /c"},
      {"c?to=http://b.test", "https a.test 8443 /folder/c?to=http://b.test"},
      {"?y", "https a.test 8443 /folder/file?y"},
      {"ftp://b.test/", "none"},
      {"http://b.test:99999/", "none"},
      {"http://b.test:0x50/", "none"},
      {"http:///c", "none"},
      {"", "none"},
  };
  for (const auto& [url, place] : kPlaces) {
    HttpRequest request = HttpRequest::get("https://a.test:8443/folder/file?x");
    const bool isMoved = request.moveTo(url);
    const std::string reached = std::string(request.secure ? "https " : "http ") + request.host + " " +
                                std::to_string(request.port) + " " + request.path;
    EXPECT_EQ(isMoved ? reached : "none", place) << url;
    if (!isMoved) EXPECT_EQ(reached, "https a.test 8443 /folder/file?x") << url;
  }
  EXPECT_FALSE(HttpRequest::get("a.test/file").isSendable());
}

class RedirectionTest : public RequestTest {
 protected:
  static std::string urlOf(const ScriptedServer& server, const std::string& path) {
    return "http://127.0.0.1:" + std::to_string(server.port()) + path;
  }
  static std::string redirection(int code, const std::string& url) {
    return "HTTP/1.1 " + std::to_string(code) + " Elsewhere\r\nLocation: " + url + "\r\nContent-Length: 0\r\n\r\n";
  }

  static HttpReply finished(HttpRequest request, Redirects redirects) {
    request.redirects = redirects;
    request.headers.set("Authorization", "mine");
    HttpReply reply;
    wyltest::Event done;
    EXPECT_TRUE(HttpClient::start(HttpClient::newExchange(), std::move(request), [&](HttpReply came, rtc::Thread*) {
      reply = std::move(came);
      done.happened();
    }));
    EXPECT_TRUE(done.waited());
    return reply;
  }
};

TEST_F(RedirectionTest, IsFollowedAsFarAsTheCallerWants) {
  const ScriptedServer target({{{ok("there")}}});
  const ScriptedServer server({{{redirection(302, urlOf(target, "/there"))}}});
  const HttpRequest get = HttpRequest::get(urlOf(server, "/here"));
  const HttpRequest post = HttpRequest::post(urlOf(server, "/here"), "text/plain", "body");
  EXPECT_EQ(finished(get, Redirects::never).code, 302);
  EXPECT_EQ(finished(post, Redirects::harmless).code, 302);
  EXPECT_THAT(target.requests(), SizeIs(0));
  EXPECT_EQ(finished(get, Redirects::harmless).body, "there");
  EXPECT_EQ(finished(post, Redirects::always).body, "there");
  const auto isForeign = AllOf(Not(HasSubstr("Authorization")), HasSubstr(std::to_string(target.port())));
  EXPECT_THAT(target.requests(), ElementsAre(AllOf(StartsWith("GET /there "), isForeign),
                                             AllOf(StartsWith("POST /there "), HasSubstr("body"), isForeign)));
}

TEST_F(RedirectionTest, LeadsFromAPostToItsResult) {
  const ScriptedServer server({{{redirection(303, "result")}, {ok("done")}}});
  EXPECT_EQ(finished(HttpRequest::post(urlOf(server, "/a/b"), "text/plain", "body"), Redirects::harmless).body, "done");
  ASSERT_THAT(server.requests(), SizeIs(2));
  EXPECT_THAT(server.requests()[1], AllOf(StartsWith("GET /a/result "), HasSubstr("Authorization: mine"),
                                          Not(HasSubstr("text/plain")), Not(HasSubstr("body"))));
}

TEST_F(RedirectionTest, EndsInACircle) {
  const ScriptedServer server({{{redirection(301, "/")}}});
  EXPECT_EQ(finished(HttpRequest::get(urlOf(server, "/")), Redirects::always).code, 301);
  EXPECT_THAT(server.requests(), SizeIs(6));
}

}  // namespace
}  // namespace rtcbase
