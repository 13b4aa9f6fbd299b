#ifndef WYL_MEDIAEXT_CODECS_DEVICEENCODING_H_
#define WYL_MEDIAEXT_CODECS_DEVICEENCODING_H_

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "api/video/video_frame_buffer.h"
#include "wyl/mediaext/codecs/avobjects.h"
#include "wyl/mediaext/codecs/sentpicture.h"
#include "wyl/mediaext/codecs/videodevice.h"

namespace rtcimp {

/// A video device at work on pictures of one size. It needs `LoadCodecLibrary`. All of this may wait for the driver.
class DeviceEncoding {
 public:
  struct Format {
    int width, height;
    int picturesPerSecond;
    uint32_t bitsPerSecond;
    double burst;  ///< So many times the rate it may put out in any one second.
  };

  /// Null when the device refuses.
  static std::unique_ptr<DeviceEncoding> Open(const VideoDevice& device, const Format& format);

  /// Nothing after an error. The first picture is a key frame.
  std::optional<SentPicture> encode(const webrtc::I420BufferInterface& picture, bool isKeyFrameWanted);

 private:
  explicit DeviceEncoding(const Format& format) : format_(format) {}

  bool open(const VideoDevice& device);
  bool shareMemory(const VideoDevice& device);
  Av<AVFrame> toDevice(const webrtc::I420BufferInterface& picture) const;
  Av<AVPacket> receive();
  SentPicture toSent(const AVPacket& packet) const;

  const Format format_;
  Av<AVCodecContext> codec_;
  int64_t pictures_ = 0;
  std::vector<uint8_t> parameterSets_;  // When they do not come with each key frame.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_DEVICEENCODING_H_
