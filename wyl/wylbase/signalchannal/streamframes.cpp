#include "wyl/wylbase/signalchannal/streamframes.h"

#include <cstring>

#include "rtc_base/byte_order.h"
#include "rtc_base/checks.h"

namespace rtcbase {

void appendFrame(std::string_view body, std::string* stream) {
  RTC_DCHECK_LE(body.size(), kMaxFrameBody);
  char length[2];
  rtc::SetBE16(length, static_cast<uint16_t>(body.size()));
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
  const size_t length = rtc::GetBE16(unread.data());
  if (unread.size() < 2 + length) return {};
  begin_ += 2 + length;
  return unread.substr(2, length);
}

}  // namespace rtcbase
