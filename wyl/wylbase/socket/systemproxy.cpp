#include "wyl/wylbase/socket/systemproxy.h"

#include <fnmatch.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <map>
#include <optional>
#include <vector>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "rtc_base/ip_address.h"
#include "wyl/log/log.h"
#include "wyl/wylbase/socket/password.h"
#include "wyl/wylcommon/text/textsplit.h"

namespace rtcbase {
namespace {

using Preferences = std::map<std::string, std::string>;

std::string environment(std::string name) {
  const char* value = std::getenv(name.c_str());
  if (!value && name != "http_proxy") {  // In capitals, web servers fill that one with what their clients say.
    std::transform(name.begin(), name.end(), name.begin(), ::toupper);
    value = std::getenv(name.c_str());
  }
  return value ? value : "";
}

/// "10.0.0.0/8", which counts for addresses only.
std::optional<bool> isInNetwork(const std::string& host, const std::string& entry) {
  const size_t slash = entry.find('/');
  rtc::IPAddress network;
  if (!rtc::IPFromString(entry.substr(0, slash), &network)) return {};
  rtc::IPAddress address;
  if (!rtc::IPFromString(host, &address) || address.family() != network.family()) return false;
  const int longest = network.family() == AF_INET ? 32 : 128;
  const int asked = slash == std::string::npos ? longest : std::atoi(entry.c_str() + slash + 1);
  const int bits = asked > longest ? longest : std::max(asked, 0);
  return rtc::TruncateIP(address, bits) == rtc::TruncateIP(network, bits);
}

bool isNamed(const ProxyDestination& destination, const std::string& entry) {
  if (const auto found = isInNetwork(destination.host, entry)) return *found;
  if (const size_t colon = entry.rfind(':'); colon != std::string::npos) {
    if (std::atoi(entry.c_str() + colon + 1) != destination.port) return false;
    return isNamed(destination, entry.substr(0, colon));
  }
  if (entry.starts_with('.')) {
    return destination.host.size() > entry.size() && absl::EndsWithIgnoreCase(destination.host, entry);
  }
  return fnmatch(entry.c_str(), destination.host.c_str(), FNM_CASEFOLD) == 0;
}

/// The folder of the default profile, or of the last one when none is the default; empty without any.
std::string defaultProfile(const std::string& folder) {
  std::ifstream file(folder + "/profiles.ini");
  std::string profile;
  bool isRelative = true;
  for (std::string line; std::getline(file, line);) {
    absl::StripAsciiWhitespace(&line);
    if (line.starts_with('[')) {
      profile.clear();
      isRelative = true;
    } else if (line.starts_with("IsRelative=")) {
      isRelative = line != "IsRelative=0";
    } else if (line.starts_with("Path=")) {
      profile = (isRelative ? folder + "/" : "") + line.substr(5);
    } else if (line.starts_with("Default=") && line != "Default=0" && !profile.empty()) {
      break;
    }
  }
  return profile;
}

/// Lines like: user_pref("network.proxy.http", "proxy.test");
Preferences readPreferences(const std::string& path, const std::string& prefix) {
  Preferences preferences;
  std::ifstream file(path);
  const std::string start = "user_pref(\"" + prefix;
  for (std::string line; std::getline(file, line);) {
    const size_t name = start.size();
    const size_t nameEnd = line.find("\", ", name);
    const size_t valueEnd = line.rfind(')');
    if (!line.starts_with(start) || nameEnd == std::string::npos || valueEnd == std::string::npos) continue;
    if (valueEnd < nameEnd + 3) continue;
    std::string value = line.substr(nameEnd + 3, valueEnd - nameEnd - 3);
    if (value.size() >= 2 && value.front() == '"') value = value.substr(1, value.size() - 2);
    if (!value.empty()) preferences[line.substr(name, nameEnd - name)] = value;
  }
  return preferences;
}

}  // namespace

rtc::ProxyInfo proxyOfEnvironment(const ProxyDestination& destination) {
  std::string text = environment(destination.isPlainHttp ? "http_proxy" : "https_proxy");
  if (text.empty()) text = environment("all_proxy");
  if (text.empty()) return {};
  std::vector<std::string> exceptions;
  split_tokens(environment("no_proxy"), ',', exceptions);
  for (const std::string& blank : exceptions) {
    const std::string entry(absl::StripAsciiWhitespace(blank));
    if (isException(destination, entry) || isException(destination, "." + entry)) return {};
  }
  return readProxy(text);
}

rtc::ProxyInfo proxyOfFirefox(const std::string& folder, const ProxyDestination& destination) {
  const std::string profile = defaultProfile(folder);
  if (profile.empty()) return {};
  Preferences settings = readPreferences(profile + "/prefs.js", "network.proxy.");
  if (settings["type"] != "1") return {};
  const auto exceptions = settings.find("no_proxies_on");
  if (isException(destination, exceptions == settings.end() ? "localhost, 127.0.0.1" : exceptions->second)) return {};

  struct Kind {
    const char* name;
    rtc::ProxyType type;
  };
  std::vector<Kind> kinds = {{"socks", rtc::PROXY_SOCKS5}, {"ssl", rtc::PROXY_HTTPS}, {"http", rtc::PROXY_HTTPS}};
  if (settings["share_proxy_settings"] == "true") kinds = {{"http", rtc::PROXY_UNKNOWN}};
  for (const Kind& kind : kinds) {
    if (settings[kind.name].empty()) continue;
    rtc::ProxyInfo proxy;
    proxy.type = kind.type;
    proxy.address =
        rtc::SocketAddress(settings[kind.name], std::atoi(settings[std::string(kind.name) + "_port"].c_str()));
    return proxy;
  }
  return {};
}

std::string firefoxFolder() { return environment("HOME") + "/.mozilla/firefox"; }

bool isException(const ProxyDestination& destination, std::string_view list) {
  std::vector<std::string> entries;
  split_tokens(list, ',', entries);
  return std::any_of(entries.begin(), entries.end(), [&](const std::string& entry) {
    const std::string text(absl::StripAsciiWhitespace(entry));
    return !text.empty() && isNamed(destination, text);
  });
}

rtc::ProxyInfo readProxy(const std::string& text) {
  static constexpr struct {
    std::string_view scheme;
    rtc::ProxyType type;
    int port;
  } kSchemes[] = {
      {"http://", rtc::PROXY_HTTPS, 80},      {"https://", rtc::PROXY_HTTPS, 443},
      {"socks5://", rtc::PROXY_SOCKS5, 1080}, {"socks5h://", rtc::PROXY_SOCKS5, 1080},
      {"socks://", rtc::PROXY_SOCKS5, 1080},  {"", rtc::PROXY_UNKNOWN, 1080},
  };
  const auto& kind = *std::find_if(std::begin(kSchemes), std::end(kSchemes),
                                   [&](const auto& known) { return text.starts_with(known.scheme); });
  std::string rest = text.substr(kind.scheme.size());
  rest = rest.substr(0, rest.find('/'));
  rtc::ProxyInfo proxy;
  if (const size_t at = rest.rfind('@'); at != std::string::npos) {
    const std::string login = rest.substr(0, at);
    const size_t colon = std::min(login.find(':'), login.size());
    proxy.username = s_transform(login.substr(0, colon), url_decode);
    proxy.password =
        rtc::CryptString(Password(s_transform(login.substr(std::min(colon + 1, login.size())), url_decode)));
    rest = rest.substr(at + 1);
  }
  const size_t colon = rest.find_last_of(":]");
  const bool hasPort = colon != std::string::npos && rest[colon] == ':';
  std::string host = rest.substr(0, hasPort ? colon : rest.size());
  if (host.starts_with('[') && host.ends_with(']')) host = host.substr(1, host.size() - 2);
  const int port = hasPort ? std::atoi(rest.c_str() + colon + 1) : kind.port;
  if (host.empty() || host.find("://") != std::string::npos || port <= 0 || port > UINT16_MAX) {
    WYL_LOG(WARNING) << "Proxy address of no use: " << rest;
    return {};
  }
  proxy.type = kind.type;
  proxy.address = rtc::SocketAddress(host, port);
  return proxy;
}

}  // namespace rtcbase
