#include "wyl/video/encodedframeproxy.h"

#include <vector>

#include "wyl/wylcommon/module/counted.h"

namespace rtcimp {
namespace {

/// These are a few seconds of video.
constexpr int kMostPosted = 100;

}  // namespace

void EncodedFrameProxy::onPicture(const EncodedVideo::Picture& picture) {
  if (*posted_ >= kMostPosted) needsKeyFrame_ = true;
  if (needsKeyFrame_ && (!picture.isKeyFrame || *posted_ >= kMostPosted)) return;
  needsKeyFrame_ = false;
  notify([codec = picture.codec, timestamp = picture.timestamp, isKeyFrame = picture.isKeyFrame, width = picture.width,
          height = picture.height, data = std::vector<uint8_t>(picture.data.begin(), picture.data.end()),
          counted = Counted(posted_)](qelv::wyl::IEncodedFrameListener& listener) {
    listener.onEncodedFrame(codec, timestamp, isKeyFrame, width, height, data.data(), static_cast<int>(data.size()));
  });
}

}  // namespace rtcimp
