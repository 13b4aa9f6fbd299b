#include "wyl/whiteboard/fileurls.h"

#include <gtest/gtest.h>

namespace rtcimp {
namespace {

TEST(FileUrlsTest, OnlyTheServiceItselfGetsTheToken) {
  const struct {
    const char* service;
    const char* url;
    const char* shown;
  } cases[] = {
      {"http://files.example", "http://files.example/a?v=2", "http://files.example/a?token=t%2b1&v=2"},
      {"https://files.example", "https://Files.example:443/a?b?c", "https://Files.example:443/a?token=t%2b1&b?c"},
      {"https://files.example:444", "https://files.example:444/a?", "https://files.example:444/a?token=t%2b1&"},
      {"http://files.example", "https://named.example:8443/a?v", "https://named.example:8443/a?token=t%2b1&v"},
      {"https://files.example", "http://in.clear.example/a?v", nullptr},
      {"http://files.example", "http://files.example/a", nullptr},
      {"http://files.example", "http://evil.example/files.example?v=2", nullptr},
      {"http://files.example", "http://files.example.evil.example/a?v=2", nullptr},
      {"http://files.example", "http://files.example@evil.example/a?v=2", nullptr},
      {"http://files.example", "http://files.example:80@evil.example/a?v=2", nullptr},
      {"http://files.example", "http://files.example\\@evil.example/a?v=2", nullptr},
      {"http://files.example", "http://evil.example?files.example/a", nullptr},
      {"http://files.example", "ftp://files.example/a?v=2", nullptr},
      {"http://files.example", "/a?v=2", nullptr},
      {"http://files.example", "http://files.example/f/%E5%9B%BE%20(1).png?v",
       "http://files.example/f/%E5%9B%BE%20(1).png?token=t%2b1&v"},
      {"http://files.example/base", "http://files.example/base/a?v", "http://files.example/base/a?token=t%2b1&v"},
      {"http://files.example", "http://files.example/rtcfiles/a?v", "http://files.example/rtcfiles/a?token=t%2b1&v"},
      {"http://files.example", "http://files.example/sdkapi/v2/device/call?uri=tel:1", nullptr},
      {"http://files.example", "http://files.example/SDK/get_mcu?a", nullptr},
      {"http://files.example", "http://files.example/rtc?a", nullptr},
      {"http://files.example/base", "http://files.example/base/rtc/room/del?a", nullptr},
      {"http://files.example", "http://files.example//sdkapi/v2?a", nullptr},
      {"http://files.example", "http://files.example/f/../sdkapi/v2?a", nullptr},
      {"http://files.example", "http://files.example/%73dkapi/v2?a", nullptr},
      {"http://files.example", "http://files.example/sdkapi;x/v2?a", nullptr},
      {"http://files.example", "http://files.example/sdkapi%2Fv2?a", nullptr},
  };
  for (const auto& c : cases) {
    RestFulClient service;
    ASSERT_EQ(service.initWithParent(c.service), 0);
    service.addFileServer("https://named.example:8443/first");
    service.addFileServer("http://in.clear.example/first");
    const FileUrls urls(service);
    const std::string shown = urls.withToken(c.url, "t+1");
    EXPECT_EQ(shown, c.shown ? c.shown : c.url);
    urls.withToken(c.url, "t+2");                     // Of another stay.
    EXPECT_EQ(FileUrls::withoutToken(shown), c.url);  // Also in another room.
  }
}

/// Such as that of a proxy in front of it.
TEST(FileUrlsTest, AnotherPortOfTheServiceStandsForItsOwn) {
  RestFulClient service;
  ASSERT_EQ(service.initWithParent("https://files.example:444"), 0);
  for (const char* const url : {"https://files.example/a?v", "http://Files.example:8080/a?v"}) {
    EXPECT_EQ(FileUrls(service).withToken(url, "t"), "https://files.example:444/a?token=t&v");
  }
}

}  // namespace
}  // namespace rtcimp
