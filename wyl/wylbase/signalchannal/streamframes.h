#ifndef WYL_WYLBASE_SIGNALCHANNAL_STREAMFRAMES_H_
#define WYL_WYLBASE_SIGNALCHANNAL_STREAMFRAMES_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "api/array_view.h"

/// On a byte stream, each frame body has its length before it, in two bytes with the higher one first.
namespace rtcbase {

constexpr size_t kMaxFrameBody = UINT16_MAX;

void appendFrame(std::string_view body, std::string* stream);

/// Cuts a stream back into frame bodies, however it arrives.
class FrameReader {
 public:
  /// Where the next bytes go; there is always room for some. Ask when `next` has nothing more.
  rtc::ArrayView<char> room();
  void received(size_t count) { end_ += count; }

  /// The next whole body, valid until `room` is called; nothing while one is incomplete.
  std::optional<std::string_view> next();

 private:
  static constexpr size_t kSize = 2 + kMaxFrameBody;

  const std::unique_ptr<char[]> buffer_{new char[kSize]};
  size_t begin_ = 0;
  size_t end_ = 0;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_STREAMFRAMES_H_
