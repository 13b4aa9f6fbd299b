#include "wyl/wylbase/socket/trafficlog.h"

#include <algorithm>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/wylcommon/text/textcodec.h"

namespace rtcbase {
namespace {

constexpr size_t kHexLine = 24;  // Bytes.
constexpr size_t kShort = 4;     // Among bytes that are no text, so little looks like text by chance.

bool isPrintable(unsigned char byte) { return byte >= ' ' && byte < 0x7f; }
bool isText(unsigned char byte) { return isPrintable(byte) || (byte >= '\t' && byte <= '\r'); }

}  // namespace

int TrafficLog::Send(const void* bytes, size_t size) {
  const int sent = AsyncSocketAdapter::Send(bytes, size);
  if (sent > 0) write(out_, {static_cast<const char*>(bytes), static_cast<size_t>(sent)});
  return sent;
}

int TrafficLog::Recv(void* bytes, size_t size, int64_t* timestamp) {
  const int received = AsyncSocketAdapter::Recv(bytes, size, timestamp);
  if (received > 0) write(in_, {static_cast<const char*>(bytes), static_cast<size_t>(received)});
  return received;
}

int TrafficLog::Close() {
  flush(in_);
  flush(out_);
  write(" Closed locally");
  return AsyncSocketAdapter::Close();
}

void TrafficLog::OnConnectEvent(rtc::Socket* socket) {
  write(" Connected");
  AsyncSocketAdapter::OnConnectEvent(socket);
}

void TrafficLog::OnCloseEvent(rtc::Socket* socket, int error) {
  flush(in_);
  flush(out_);
  write(" Closed with error: " + std::to_string(error));
  AsyncSocketAdapter::OnCloseEvent(socket, error);
}

void TrafficLog::write(const std::string& text) const {
  if (!rtcimp::isLogged(settings_.level)) return;
  RTC_LOG_FILE_LINE(settings_.level, static_cast<const char*>(__FILE__), __LINE__)
      << "[" << settings_.label << "]" << text;
}

void TrafficLog::write(Direction& direction, std::string_view bytes) {
  if (!rtcimp::isLogged(settings_.level)) return;
  if (settings_.isHex) return writeHex(direction, bytes);
  while (!bytes.empty()) {
    const size_t end = bytes.find('\n');
    const size_t size = end == std::string_view::npos ? bytes.size() : end + 1;
    writeLine(direction, bytes.substr(0, end), size);
    bytes.remove_prefix(size);
  }
}

/// `size` with the line's end.
void TrafficLog::writeLine(Direction& direction, std::string_view line, size_t size) {
  const std::string_view text = line.substr(0, line.find_last_not_of(" \t\r") + 1);
  const bool isDoubtful = direction.unprintable > 0 && (line.size() < kShort || text.empty());
  if (isDoubtful || !std::all_of(line.begin(), line.end(), isText)) {
    direction.unprintable += size;
    return;
  }
  flush(direction);
  const bool isPrivate = text.find("Email") != std::string_view::npos || text.find("Passwd") != std::string_view::npos;
  write(direction.sign + (isPrivate ? "## omitted for privacy ##" : std::string(text)));
}

void TrafficLog::writeHex(const Direction& direction, std::string_view bytes) const {
  for (; !bytes.empty(); bytes.remove_prefix(std::min(kHexLine, bytes.size()))) {
    const std::string_view part = bytes.substr(0, kHexLine);
    std::string text(part);
    std::replace_if(
        text.begin(), text.end(), [](unsigned char byte) { return !isPrintable(byte); }, '.');
    text.resize(kHexLine, ' ');
    for (size_t i = 0; i < part.size(); ++i) text += (i % 4 == 0 ? " " : "") + to_hex_string(part.substr(i, 1));
    write(direction.sign + text);
  }
}

void TrafficLog::flush(Direction& direction) {
  const size_t count = std::exchange(direction.unprintable, 0);
  if (count > 0) write(direction.sign + ("## " + std::to_string(count) + " consecutive unprintable ##"));
}

}  // namespace rtcbase
