#include "wyl/httpmodule/httpcache.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string_view>
#include <vector>

#include "wyl/wylcommon/text/textsplit.h"

namespace rtcbase {
namespace {

enum Stream { kHead, kBody };

std::string idOf(const HttpRequest& request) {
  return std::string(toText(request.verb)) + "_" + (request.secure ? "https" : "http") + "://" + request.server() +
         request.target(/*forProxy=*/false);
}

/// The value of a word in "Cache-Control", empty for a word without one.
std::optional<std::string> directive(const HttpHeaders& headers, std::string_view name) {
  std::vector<std::string> words;
  split_tokens(headers.get("Cache-Control"), ',', words);
  for (const std::string& word : words) {
    const size_t start = std::min(word.find_first_not_of(' '), word.size());
    const size_t equals = std::min(word.find('='), word.size());
    if (equals < start || !isSameName(std::string_view(word).substr(start, equals - start), name)) continue;
    return word.substr(std::min(equals + 1, word.size()));
  }
  return {};
}

bool mayBeKept(const HttpRequest& request) {
  return (request.verb == HttpRequest::Verb::GET || request.verb == HttpRequest::Verb::HEAD) &&
         !directive(request.headers, "no-store") && request.headers.get("Authorization").empty() &&
         request.headers.get("Range").empty();
}

bool isConditional(const HttpRequest& request) {
  return !request.headers.get("If-None-Match").empty() || !request.headers.get("If-Modified-Since").empty();
}

bool mayBeKept(const HttpReply& reply) {
  const HttpHeaders& headers = reply.headers;
  const std::string vary = headers.get("Vary");
  const bool isLimited = !headers.get("Expires").empty() || directive(headers, "max-age");
  const bool isRecognised = !headers.get("ETag").empty() || !headers.get("Last-Modified").empty();
  return reply.isComplete && reply.code == 200 && (isLimited || isRecognised) && !directive(headers, "no-store") &&
         !directive(headers, "private") && (vary.empty() || isSameName(vary, "Accept-Encoding"));
}

/// In seconds, counted from when the server made it.
int64_t lifetimeOf(const HttpHeaders& headers, int64_t date) {
  if (directive(headers, "no-cache")) return 0;
  if (const auto age = directive(headers, "max-age")) return std::atoll(age->c_str());
  if (!headers.get("Expires").empty()) return readHttpDate(headers.get("Expires")).value_or(date) - date;
  const auto modified = readHttpDate(headers.get("Last-Modified"));
  return modified ? (date - *modified) / 10 : 0;
}

bool isGood(const HttpHeaders& headers) {
  const auto date = readHttpDate(headers.get("Date"));
  if (!date) return false;
  const int64_t age = std::max<int64_t>(std::time(nullptr) - *date, std::atoll(headers.get("Age").c_str()));
  return age < lifetimeOf(headers, *date);
}

}  // namespace

std::optional<HttpReply> HttpCache::find(const HttpRequest& request) const {
  if (!mayBeKept(request) || isConditional(request) || directive(request.headers, "no-cache")) return {};
  auto reply = read(request);
  return reply && isGood(reply->headers) ? reply : std::nullopt;
}

bool HttpCache::askForChange(HttpRequest* request) const {
  if (!mayBeKept(*request) || isConditional(*request)) return false;
  const auto kept = read(*request);
  if (!kept) return false;
  const std::string tag = kept->headers.get("ETag");
  const std::string modified = kept->headers.get("Last-Modified");
  if (!tag.empty()) request->headers.set("If-None-Match", tag);
  if (!modified.empty()) request->headers.set("If-Modified-Since", modified);
  return isConditional(*request);
}

void HttpCache::take(const HttpRequest& request, HttpReply* reply) {
  if (!mayBeKept(request)) return;
  if (reply->code == 304) {
    auto kept = read(request);
    if (!kept) return;
    for (const auto& [name, value] : reply->headers.lines()) kept->headers.set(name, value);
    *reply = *std::move(kept);
  }
  if (!mayBeKept(*reply)) {
    if (reply->isComplete && reply->code < 500) cache_.DeleteResource(idOf(request));
    return;
  }
  std::string head;
  for (const auto& [name, value] : reply->headers.lines()) head += name + ": " + value + "\r\n";
  head += "Content-Length: " + std::to_string(reply->contentLength) + "\r\n\r\n";
  cache_.WriteResource(idOf(request), {head, reply->body});
}

std::optional<HttpReply> HttpCache::read(const HttpRequest& request) const {
  const auto head = cache_.ReadResource(idOf(request), kHead);
  auto body = cache_.ReadResource(idOf(request), kBody);
  if (!head || !body) return {};
  HttpReply reply;
  for (std::string_view rest = *head; !rest.empty();) {
    const std::string_view line = rest.substr(0, rest.find("\r\n"));
    rest.remove_prefix(std::min(line.size() + 2, rest.size()));
    const size_t colon = line.find(": ");
    if (colon == std::string_view::npos) continue;
    reply.headers.set(std::string(line.substr(0, colon)), std::string(line.substr(colon + 2)));
  }
  reply.contentLength = std::strtoull(reply.headers.get("Content-Length").c_str(), nullptr, 10);
  reply.headers.remove("Content-Length");
  reply.code = 200;
  reply.isComplete = true;
  reply.body = *std::move(body);
  return reply;
}

std::optional<int64_t> readHttpDate(const std::string& text) {
  constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
  tm time{};
  char month[4] = {};
  if (std::sscanf(text.c_str(), "%*3s, %2d %3s %4d %2d:%2d:%2d GMT", &time.tm_mday, month, &time.tm_year, &time.tm_hour,
                  &time.tm_min, &time.tm_sec) != 6) {
    return {};
  }
  const size_t place = kMonths.find(month);
  if (place == std::string_view::npos || place % 3 != 0) return {};
  time.tm_mon = static_cast<int>(place / 3);
  time.tm_year -= 1900;
  return timegm(&time);
}

}  // namespace rtcbase
