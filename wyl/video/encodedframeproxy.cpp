#include "wyl/video/encodedframeproxy.h"

#include <cstdlib>
#include <utility>
#include <vector>

#include "rtc_base/time_utils.h"
#include "wyl/wylcommon/module/counted.h"

namespace rtcimp {
namespace {

/// These are a few seconds of video.
constexpr int kMostPosted = 100;

constexpr int kTicksPerMs = 90;
/// No connection holds pictures up for so long.
constexpr int64_t kLongestWaitMs = 5000;

}  // namespace

/// Whenever a video comes back, its time stamps begin anywhere. Those that the listener gets go on by the clock.
uint32_t EncodedFrameProxy::steady(uint32_t timestamp) {
  const int64_t now = rtc::TimeMillis();
  const uint32_t due = told_ + static_cast<uint32_t>((now - toldAt_) * kTicksPerMs);
  const auto early = static_cast<int32_t>(timestamp + offset_ - due);
  const bool isFirst = std::exchange(toldAt_, now) == 0;
  if (!isFirst && std::abs(int64_t{early}) > kLongestWaitMs * kTicksPerMs) offset_ -= static_cast<uint32_t>(early);
  return told_ = timestamp + offset_;
}

void EncodedFrameProxy::onPicture(const EncodedVideo::Picture& picture) {
  if (*posted_ >= kMostPosted) needsKeyFrame_ = true;
  if (needsKeyFrame_ && (!picture.isKeyFrame || *posted_ >= kMostPosted)) return;
  needsKeyFrame_ = false;
  notify([codec = picture.codec, timestamp = steady(picture.timestamp), isKeyFrame = picture.isKeyFrame,
          width = picture.width, height = picture.height,
          data = std::vector<uint8_t>(picture.data.begin(), picture.data.end()),
          counted = Counted(posted_)](qelv::wyl::IEncodedFrameListener& listener) {
    listener.onEncodedFrame(codec, timestamp, isKeyFrame, width, height, data.data(), static_cast<int>(data.size()));
  });
}

}  // namespace rtcimp
