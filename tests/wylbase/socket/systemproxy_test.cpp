#include "wyl/wylbase/socket/systemproxy.h"

#include <gmock/gmock.h>

#include "tests/support/environment.h"
#include "tests/support/firefoxprofile.h"

namespace rtcbase {
namespace {

using wyltest::Environment;

std::string textOf(const rtc::ProxyInfo& proxy) {
  if (proxy.type == rtc::PROXY_NONE) return "none";
  std::string password(proxy.password.GetLength(), ' ');
  proxy.password.CopyTo(password.data(), false);
  const std::string login = proxy.username.empty() ? "" : proxy.username + ":" + password + "@";
  return std::string(rtc::ProxyToString(proxy.type)) + " " + login + proxy.address.ToString();
}

TEST(SystemProxyTest, ReadsProxiesInAllTheirForms) {
  const std::pair<const char*, const char*> cases[] = {
      {"http://proxy.test:3128/", "https proxy.test:3128"},
      {"http://anna:a%40b@proxy.test", "https anna:a@b@proxy.test:80"},
      {"socks5h://10.0.0.1", "socks5 10.0.0.1:1080"},
      {"proxy.test:8080", "unknown proxy.test:8080"},
      {"http://[::1]:8080", "https [::1]:8080"},
      {"ftp://proxy.test:21", "none"},
      {"http://proxy.test:70000", "none"},
      {"http://", "none"},
      {"@:", "none"},
  };
  for (const auto& [text, proxy] : cases) EXPECT_EQ(textOf(readProxy(text)), proxy) << text;
}

TEST(SystemProxyTest, ExceptionsNameHostsDomainsAndNetworks) {
  const struct {
    const char* host;
    const char* list;
    bool isException;
  } cases[] = {
      {"a.test", "b.test, A.test", true}, {"a.test", "a.test:443", true},     {"a.test", "a.test:80", false},
      {"b.a.test", ".a.test", true},      {"a.test", ".a.test", false},       {"b.a.test", "a.test", false},
      {"b.a.test", "*.test", true},       {"10.1.2.3", "10.0.0.0/8", true},   {"11.1.2.3", "10.0.0.0/8", false},
      {"10.1.2.3", "10.1.2.3", true},     {"a.test", "10.0.0.0/0", false},    {"::1", "::1", true},
      {"10.1.2.3", "10.0.0.0/-1", true},  {"10.1.2.3", "10.0.0.0/99", false}, {"", "a.test,,", false},
  };
  for (const auto& [host, list, isExpected] : cases) {
    EXPECT_EQ(isException({host, 443}, list), isExpected) << host << " in " << list;
  }
}

TEST(SystemProxyTest, TheEnvironmentNamesOneForEachKindOfConnection) {
  EXPECT_EQ(textOf(proxyOfEnvironment({"a.test", 443})), "none");
  const Environment all("all_proxy", "socks5://all.test");
  EXPECT_EQ(textOf(proxyOfEnvironment({"a.test", 443})), "socks5 all.test:1080");
  const Environment https("HTTPS_PROXY", "http://https.test:1");
  const Environment http("http_proxy", "http://http.test:2");
  EXPECT_EQ(textOf(proxyOfEnvironment({"a.test", 443})), "https https.test:1");
  EXPECT_EQ(textOf(proxyOfEnvironment({"a.test", 80, /*isPlainHttp=*/true})), "https http.test:2");
  const Environment none("no_proxy", "localhost, test");
  EXPECT_EQ(textOf(proxyOfEnvironment({"a.test", 443})), "none") << "a domain counts with all in it";
  EXPECT_EQ(textOf(proxyOfEnvironment({"a.example", 443})), "https https.test:1");
}

TEST(SystemProxyTest, FirefoxHasItsOwn) {
  const auto preference = [](const std::string& name, const std::string& value) {
    return "user_pref(\"network.proxy." + name + "\", " + value + ");\n";
  };
  const std::string manual = "// A comment\n" + preference("type", "1") + "user_pref(\"broken\n" +
                             preference("http", "\"http.test\"") + preference("http_port", "1");
  const std::pair<std::string, const char*> cases[] = {
      {manual, "https http.test:1"},
      {manual + preference("share_proxy_settings", "true"), "unknown http.test:1"},
      {manual + preference("ssl", "\"ssl.test\"") + preference("ssl_port", "2"), "https ssl.test:2"},
      {manual + preference("socks", "\"socks.test\"") + preference("socks_port", "3"), "socks5 socks.test:3"},
      {manual + preference("no_proxies_on", "\"x.test, .test\""), "none"},
      {manual + preference("type", "5"), "none"},
      {"", "none"},
  };
  for (const auto& [settings, proxy] : cases) {
    const wyltest::FirefoxProfile profile(settings);
    EXPECT_EQ(textOf(proxyOfFirefox(profile.folder(), {"a.test", 443})), proxy) << settings;
  }
  EXPECT_EQ(textOf(proxyOfFirefox("/nowhere", {"a.test", 443})), "none");
}

}  // namespace
}  // namespace rtcbase
