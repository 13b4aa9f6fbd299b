#include "wyl/wylbase/signalchannal/streamframes.h"

#include <cstring>

#include "rtc_base/checks.h"

namespace rtcbase {

void appendFrame(std::string_view body, std::string* stream) {
  RTC_DCHECK_LE(body.size(), kMaxFrameBody);
  const char length[] = {static_cast<char>(body.size() >> 8), static_cast<char>(body.size())};
  stream->append(length, sizeof length).append(body);
}

rtc::ArrayView<char> FrameReader::room() {
  std::memmove(buffer_.get(), buffer_.get() + begin_, end_ - begin_);
  end_ -= begin_;
  begin_ = 0;
  return {buffer_.get() + end_, kSize - end_};
}

std::optional<std::string_view> FrameReader::next() {
  const std::string_view unread(buffer_.get() + begin_, end_ - begin_);
  if (unread.size() < 2) return {};
  const size_t length = static_cast<uint8_t>(unread[0]) << 8 | static_cast<uint8_t>(unread[1]);
  if (unread.size() < 2 + length) return {};
  begin_ += 2 + length;
  return unread.substr(2, length);
}

}  // namespace rtcbase
