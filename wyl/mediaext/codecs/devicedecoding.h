#ifndef WYL_MEDIAEXT_CODECS_DEVICEDECODING_H_
#define WYL_MEDIAEXT_CODECS_DEVICEDECODING_H_

#include <memory>
#include <optional>
#include <vector>

#include "api/video/encoded_image.h"
#include "api/video/video_frame.h"
#include "wyl/mediaext/codecs/avobjects.h"
#include "wyl/mediaext/codecs/videodevice.h"

namespace rtcimp {

/// A video device at work on what somebody sends. It needs `LoadCodecLibrary`. All of this may wait for the driver.
class DeviceDecoding {
 public:
  /// Null when the device refuses.
  static std::unique_ptr<DeviceDecoding> Open(const VideoDevice& device);

  /// The pictures that are ready: often this one, or one before it. Nothing after an error, also when too many are
  /// missing.
  std::optional<std::vector<webrtc::VideoFrame>> decode(const webrtc::EncodedImage& image);

 private:
  DeviceDecoding() = default;

  bool open(const VideoDevice& device);

  Av<AVCodecContext> codec_;
  int waiting_ = 0;  // Pictures that went in and have not come out.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_DEVICEDECODING_H_
