#include "wyl/httpmodule/httpmessage.h"

#include <algorithm>
#include <cctype>
#include <iterator>

#include "rtc_base/socket_address.h"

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

}  // namespace

bool isSameName(std::string_view left, std::string_view right) {
  const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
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

std::string* HttpHeaders::find(const std::string& name) {
  const auto line =
      std::find_if(lines_.begin(), lines_.end(), [&](const Line& line) { return isSameName(line.first, name); });
  return line == lines_.end() ? nullptr : &line->second;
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
  all.set("Content-Length", std::to_string(content.size()));

  std::string text = rtcbase::toText(verb);
  text.append(" ").append(target(forProxy)).append(forProxy ? " HTTP/1.0\r\n" : " HTTP/1.1\r\n");
  for (const auto& [name, value] : all.lines()) text.append(name).append(": ").append(value).append("\r\n");
  return text.append("\r\n").append(content);
}

std::string HttpRequest::target(bool forProxy) const {
  const std::string inServer = path.empty() ? "/" : path;
  return forProxy ? "http://" + server() + inServer : inServer;
}

std::string HttpRequest::server() const {
  const rtc::SocketAddress address(host, port);
  return port == (secure ? 443 : 80) ? address.HostAsURIString() : address.ToString();
}

const char* toText(HttpRequest::Verb verb) { return kVerbs[static_cast<size_t>(verb)]; }

}  // namespace rtcbase
