#include "wyl/wylcommon/text/addresstext.h"

#include <charconv>
#include <cstdint>
#include <utility>

namespace rtcimp {
namespace {

/// What stands before the path.
std::string_view takePath(std::string_view address, std::string& path) {
  const size_t slash = address.find('/');
  if (slash != std::string_view::npos) path = address.substr(slash);
  return address.substr(0, slash);
}

int parsePort(std::string_view digits) {
  uint16_t port = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), port);
  return port;
}

void splitServer(std::string_view server, int defaultPort, std::string& host, int& port) {
  const size_t colon = server.find(':');
  const std::string_view digits = colon == std::string_view::npos ? "" : server.substr(colon + 1);
  port = digits.empty() ? defaultPort : parsePort(digits);
  host = server.substr(0, colon);
}

}  // namespace

std::string& TrimString(std::string& text) {
  const size_t first = text.find_first_not_of(' ');
  if (first == std::string::npos) return text;
  text.erase(text.find_last_not_of(' ') + 1);
  return text.erase(0, first);
}

bool SplitByDelimiter(std::string_view text, std::string_view delimiter, std::string& left, std::string& right) {
  const size_t found = text.find(delimiter);
  if (found == std::string_view::npos) return false;
  std::string rest(text.substr(found + delimiter.size()));  // `text` may be one of the results.
  left = text.substr(0, found);
  right = std::move(rest);
  return true;
}

bool IsWsUrl(std::string_view address) { return address.starts_with("ws:") || address.starts_with("wss:"); }

void SplitUrl(std::string_view address, std::string& host, std::string& path, int& port) {
  splitServer(takePath(address, path), 80, host, port);
}

void SplitWsUrl(std::string_view address, std::string& host, std::string& path, int& port, bool& secure) {
  if (address.starts_with("wss:")) secure = true;
  const int defaultPort = secure ? 443 : 80;
  const size_t scheme = address.find("://");
  if (scheme != std::string_view::npos) {
    return splitServer(takePath(address.substr(scheme + 3), path), defaultPort, host, port);
  }
  host = takePath(address, path);
  port = defaultPort;
}

}  // namespace rtcimp
