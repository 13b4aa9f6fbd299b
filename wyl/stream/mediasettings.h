#ifndef WYL_STREAM_MEDIASETTINGS_H_
#define WYL_STREAM_MEDIASETTINGS_H_

#include <atomic>
#include <cstdint>

namespace rtcimp {

/// Settings of the media engine that hold for the whole process and outlive the kit's engine. From any thread.
struct MediaSettings {
  static constexpr int32_t kLoopback = 0x10;  // One bit a kind of network adapter.

  /// Adapters that media never use; loopback is always among them.
  std::atomic<int32_t> networkIgnoreMask{kLoopback};

  /// Whether frames are dropped when the network is too slow, how far above the bit rate that begins, and the frame
  /// rate that is aimed at then (-1: none).
  std::atomic<bool> autoDropFrame{true};
  std::atomic<float> autoDropFrameLimitBitrateTimes{1.0f};
  std::atomic<int32_t> autoDropFrameTargetFramerate{10};
};

extern MediaSettings mediaSettings;

}  // namespace rtcimp

#endif  // WYL_STREAM_MEDIASETTINGS_H_
