#include "wyl/httpmodule/httpmessage.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <iterator>

#include "absl/strings/ascii.h"
#include "rtc_base/socket_address.h"
#include "wyl/wylbase/socket/httptunnel.h"

namespace rtcbase {
namespace {

constexpr const char* kVerbs[] = {"GET", "POST", "PUT", "DELETE", "CONNECT", "HEAD"};

bool isControl(unsigned char character) { return (character < ' ' && character != '\t') || character == 0x7f; }
bool isLine(const std::string& text) { return std::none_of(text.begin(), text.end(), isControl); }

/// The body goes out as it is, so nobody else may say how it is framed.
bool isHeader(const HttpHeaders::Line& line) {
  const auto& [name, value] = line;
  return isLine(name) && isLine(value) && !name.empty() && name.find_first_of(": \t") == std::string::npos &&
         !isSameName(name, "Content-Length") && !isSameName(name, "Transfer-Encoding");
}

/// These may hold commas of their own.
bool isRepeated(const std::string& name) {
  return isSameName(name, "Set-Cookie") || isSameName(name, "Proxy-Authenticate") ||
         isSameName(name, "WWW-Authenticate");
}

constexpr std::string_view kHttp = "http://";
constexpr std::string_view kHttps = "https://";

bool isUrl(std::string_view text, std::string_view scheme) { return isSameName(text.substr(0, scheme.size()), scheme); }

/// 0 when it is none.
int toPort(std::string_view digits) {
  uint16_t port = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), port);
  return end == digits.data() + digits.size() ? port : 0;
}

}  // namespace

bool isSameName(std::string_view left, std::string_view right) {
  const auto isSame = [](unsigned char a, unsigned char b) { return absl::ascii_tolower(a) == absl::ascii_tolower(b); };
  return std::equal(left.begin(), left.end(), right.begin(), right.end(), isSame);
}

void HttpHeaders::set(const std::string& name, const std::string& value) {
  if (std::string* const present = find(name)) {
    *present = value;
  } else {
    lines_.emplace_back(name, value);
  }
}

void HttpHeaders::add(const std::string& name, const std::string& value) {
  std::string* const present = find(name);
  if (present && !isRepeated(name)) {
    present->append(",").append(value);
  } else {
    lines_.emplace_back(name, value);
  }
}

void HttpHeaders::addIfMissing(const std::string& name, const std::string& value) {
  if (!find(name)) lines_.emplace_back(name, value);
}

void HttpHeaders::remove(const std::string& name) {
  std::erase_if(lines_, [&](const Line& line) { return isSameName(line.first, name); });
}

std::string HttpHeaders::get(const std::string& name) const {
  const auto line =
      std::find_if(lines_.begin(), lines_.end(), [&](const Line& line) { return isSameName(line.first, name); });
  return line == lines_.end() ? "" : line->second;
}

std::string* HttpHeaders::find(const std::string& name) {
  const auto line =
      std::find_if(lines_.begin(), lines_.end(), [&](const Line& line) { return isSameName(line.first, name); });
  return line == lines_.end() ? nullptr : &line->second;
}

HttpRequest HttpRequest::get(const std::string& url) {
  HttpRequest request;
  request.moveTo(url);
  return request;
}

HttpRequest HttpRequest::post(const std::string& url, const std::string& contentType, const std::string& content) {
  HttpRequest request = get(url);
  request.verb = Verb::POST;
  request.headers.set("Content-Type", contentType);
  request.content = content;
  return request;
}

bool HttpRequest::moveTo(std::string url) {
  url.erase(std::min(url.find('#'), url.size()));
  if (url.starts_with("//")) url.insert(0, secure ? "https:" : "http:");
  const bool isSecure = isUrl(url, kHttps);
  if (!isSecure && !isUrl(url, kHttp)) {
    const size_t colon = url.find_first_of(":/?");
    if (url.empty() || host.empty() || (colon != std::string::npos && url[colon] == ':')) return false;
    const std::string here = path.substr(0, path.find('?'));
    const std::string folder = here.substr(0, here.rfind('/') + 1);
    path = url.starts_with('/') ? url : url.starts_with('?') ? here + url : (folder.empty() ? "/" : folder) + url;
    return true;
  }

  url.erase(0, (isSecure ? kHttps : kHttp).size());
  const size_t serverEnd = std::min(url.find_first_of("/?"), url.size());
  std::string name = url.substr(0, serverEnd);
  name.erase(0, name.rfind('@') + 1);
  int newPort = isSecure ? 443 : 80;
  if (const size_t colon = name.find_last_of(":]"); colon != std::string::npos && name[colon] == ':') {
    newPort = toPort(std::string_view(name).substr(colon + 1));
    name.erase(colon);
  }
  if (name.starts_with('[') && name.ends_with(']')) name = name.substr(1, name.size() - 2);
  if (name.empty() || newPort == 0) return false;

  headers.remove("Host");
  if (!isSameName(name, host) || newPort != port || isSecure != secure) {
    for (const char* const own : {"Authorization", "Cookie"}) headers.remove(own);
  }
  host = name;
  port = newPort;
  secure = isSecure;
  path = (url[serverEnd] == '/' ? "" : "/") + url.substr(serverEnd);
  return true;
}

bool HttpRequest::isSendable() const {
  return port > 0 && port <= 0xffff && static_cast<size_t>(verb) < std::size(kVerbs) && !host.empty() && isLine(host) &&
         isLine(path) && isLine(userAgent) && std::all_of(headers.lines().begin(), headers.lines().end(), isHeader);
}

std::string HttpRequest::toText(bool forProxy) const {
  HttpHeaders all = headers;
  if (secure) all.set("Host", server());
  all.addIfMissing("Host", server());
  if (!userAgent.empty()) all.addIfMissing("User-Agent", userAgent);
  all.addIfMissing(forProxy ? "Proxy-Connection" : "Connection", "Keep-Alive");
  all.set("Content-Length", std::to_string(content.size() + file.size + file.end.size()));

  std::string text = rtcbase::toText(verb);
  text.append(" ").append(target(forProxy)).append(forProxy ? " HTTP/1.0\r\n" : " HTTP/1.1\r\n");
  for (const auto& [name, value] : all.lines()) text.append(name).append(": ").append(value).append("\r\n");
  text.reserve(text.size() + 2 + content.size());
  text.append("\r\n").append(content);
  return text;
}

std::string HttpRequest::target(bool forProxy) const {
  const std::string inServer = path.empty() ? "/" : path;
  return forProxy ? "http://" + server() + inServer : inServer;
}

std::string HttpRequest::server() const {
  const rtc::SocketAddress address(host, port);
  return port == (secure ? 443 : 80) ? address.HostAsURIString() : toHostAndPort(address);
}

const char* toText(HttpRequest::Verb verb) { return kVerbs[static_cast<size_t>(verb)]; }

}  // namespace rtcbase
