#ifndef WYL_MEDIAEXT_REPEATS_REDPACKET_H_
#define WYL_MEDIAEXT_REPEATS_REDPACKET_H_

#include <cstddef>
#include <cstdint>
#include <vector>

#include "api/array_view.h"
#include "rtc_base/buffer.h"

namespace rtcimp {

/// Of "red/48000/2", in every offer of the media engine.
constexpr int kRedPayloadType = 63;

/// A packet that went out before, as it stands in one that repeats it (RFC 2198).
struct Repeat {
  static constexpr size_t kLargest = 0x3ff;

  int payloadType;
  uint32_t age;  ///< In RTP time, before the packet that repeats it. At most 0x3fff.
  rtc::ArrayView<const uint8_t> data;
};

/// Appends a payload of repeats alone. What it could hold of its own, with `payloadType`, is empty.
void writeRepeats(const std::vector<Repeat>& repeats, int payloadType, rtc::Buffer& out);

/// The age of the first repeat in such a payload, which is the oldest; 0 when there is none.
uint32_t readOldestAge(rtc::ArrayView<const uint8_t> payload);

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_REDPACKET_H_
