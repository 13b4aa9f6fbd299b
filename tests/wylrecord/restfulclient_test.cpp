#include "wyl/wylrecord/restfulclient.h"

#include <gmock/gmock.h>

namespace rtcimp {
namespace {

TEST(ServiceAddressTest, TakesAnUrlApart) {
  const struct {
    const char* url;
    const char* host;
    int port;
    bool secure;
    const char* path;
  } cases[] = {
      {"https://h:8443/api/", "h", 8443, true, "/api"},
      {"http://h", "h", 80, false, ""},
      {"https://h/", "h", 443, true, ""},
      {"h:0/x", "h", 80, false, "/x"},
      {"http://h/a:b", "h", 80, false, "/a:b"},
      {"https://", "", 443, true, ""},
  };
  for (const auto& c : cases) {
    const ServiceAddress address = ServiceAddress::parse(c.url);
    EXPECT_EQ(address.host, c.host) << c.url;
    EXPECT_EQ(address.port, c.port) << c.url;
    EXPECT_EQ(address.secure, c.secure) << c.url;
    EXPECT_EQ(address.path, c.path) << c.url;
  }
}

}  // namespace
}  // namespace rtcimp
