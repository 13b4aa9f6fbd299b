#include "wyl/httpmodule/httpreplyreader.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <utility>

namespace rtcbase {
namespace {

std::string_view trimmed(std::string_view text) {
  const size_t first = text.find_first_not_of(" \t");
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(" \t") - first + 1);
}

/// Nothing but digits, and not too many.
std::optional<size_t> toNumber(std::string_view text, int base = 10) {
  size_t number = 0;
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number, base);
  if (error != std::errc() || stop != end) return std::nullopt;
  return number;
}

bool isForClient(std::string_view name) {
  static constexpr std::string_view kNames[] = {"Age",     "Cache-Control", "Date",     "ETag",
                                                "Expires", "Last-Modified", "Location", "Vary"};
  return std::any_of(std::begin(kNames), std::end(kNames), [&](auto known) { return isSameName(name, known); });
}

}  // namespace

HttpReplyReader::State HttpReplyReader::read(std::string_view bytes) {
  hasBegun_ |= !bytes.empty();
  while (!bytes.empty() && state_ == State::reading) {
    if (bodyLeft_ > 0) {
      takeBody(bytes);
    } else if (takeLine(bytes)) {
      (this->*onLine_)(line_);
      line_.clear();
    }
  }
  if (!bytes.empty()) keepsAlive_ = false;  // Nobody asked for more.
  return state_;
}

HttpReplyReader::State HttpReplyReader::end() {
  keepsAlive_ = false;
  if (state_ == State::reading) endsWithConnection_ ? complete() : fail();
  return state_;
}

bool HttpReplyReader::takeLine(std::string_view& bytes) {
  const size_t end = bytes.find('\n');
  const size_t size = end == std::string_view::npos ? bytes.size() : end + 1;
  lineBytes_ += size;
  if (lineBytes_ > kMaxHead) {
    fail();
    return false;
  }
  line_ += bytes.substr(0, end);
  bytes.remove_prefix(size);
  if (end == std::string_view::npos) return false;
  if (!line_.empty() && line_.back() == '\r') line_.pop_back();
  return true;
}

void HttpReplyReader::takeBody(std::string_view& bytes) {
  const std::string_view part = bytes.substr(0, bodyLeft_);
  reply_.body += part;
  bodyLeft_ -= part.size();
  bytes.remove_prefix(part.size());
  if (bodyLeft_ > 0 || isChunked_) return;
  endsWithConnection_ ? fail() : complete();
}

void HttpReplyReader::onStatusLine(std::string_view line) {
  constexpr std::string_view kExample = "HTTP/1.1 200";
  if (line.size() < kExample.size() || !line.starts_with("HTTP/1.") || line[8] != ' ') return fail();
  if (line.size() > kExample.size() && line[kExample.size()] != ' ') return fail();
  const std::optional<size_t> code = toNumber(line.substr(9, 3));
  if (!code || *code < 100) return fail();
  reply_.code = static_cast<int>(*code);
  keepsAlive_ = line[7] != '0';
  onLine_ = &HttpReplyReader::onHeaderLine;
}

void HttpReplyReader::onHeaderLine(std::string_view line) {
  if (line.empty()) return onHeadersEnd();
  if (line.front() == ' ' || line.front() == '\t') return;  // More of a header that is none of ours.
  const size_t colon = line.find(':');
  if (colon == std::string_view::npos) return fail();
  const std::string_view name = trimmed(line.substr(0, colon));
  const std::string_view value = trimmed(line.substr(colon + 1));

  if (isSameName(name, "Content-Length")) {
    const std::optional<size_t> length = toNumber(value);
    if (!length || (contentLength_ && contentLength_ != length)) return fail();
    contentLength_ = length;
  } else if (isSameName(name, "Transfer-Encoding")) {
    if (!isSameName(value, "chunked")) return fail();
    isChunked_ = true;
  } else if (isSameName(name, "Connection") || isSameName(name, "Proxy-Connection")) {
    keepsAlive_ = isSameName(value, "Keep-Alive");
  } else if (isSameName(name, "Proxy-Authenticate")) {
    reply_.proxyChallenges.emplace_back(value);
  } else if (isForClient(name)) {
    reply_.headers.add(std::string(name), std::string(value));
  }
}

void HttpReplyReader::onHeadersEnd() {
  if (reply_.code < 200) {
    *this = HttpReplyReader(isForHead_);
    hasBegun_ = true;
    return;
  }
  if (isForHead_ || reply_.code == 204 || reply_.code == 304) return complete();
  if (isChunked_) {
    if (std::exchange(contentLength_, {})) keepsAlive_ = false;  // Somebody on the way may have gone by the length.
    onLine_ = &HttpReplyReader::onChunkSize;
  } else if (!contentLength_) {
    endsWithConnection_ = true;
    bodyLeft_ = kMaxBody + 1;
  } else {
    *contentLength_ > 0 ? expectBody(*contentLength_) : complete();
  }
}

void HttpReplyReader::onChunkSize(std::string_view line) {
  const std::optional<size_t> size = toNumber(trimmed(line.substr(0, line.find(';'))), 16);
  if (!size) return fail();
  lineBytes_ = 0;
  onLine_ = *size > 0 ? &HttpReplyReader::onChunkEnd : &HttpReplyReader::onTrailerLine;
  expectBody(*size);
}

void HttpReplyReader::onChunkEnd(std::string_view line) {
  if (!line.empty()) return fail();
  onLine_ = &HttpReplyReader::onChunkSize;
}

void HttpReplyReader::onTrailerLine(std::string_view line) {
  if (line.empty()) complete();
}

void HttpReplyReader::expectBody(size_t size) {
  if (size > kMaxBody - reply_.body.size()) return fail();
  bodyLeft_ = size;
}

void HttpReplyReader::complete() {
  state_ = State::complete;
  reply_.isComplete = true;
  reply_.contentLength = contentLength_.value_or(reply_.body.size());
}

void HttpReplyReader::fail() {
  state_ = State::failed;
  reply_.body.clear();
}

}  // namespace rtcbase
