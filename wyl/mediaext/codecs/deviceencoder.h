#ifndef WYL_MEDIAEXT_CODECS_DEVICEENCODER_H_
#define WYL_MEDIAEXT_CODECS_DEVICEENCODER_H_

#include <cstdint>
#include <memory>
#include <optional>

#include "common_video/include/bitrate_adjuster.h"
#include "wyl/mediaext/codecs/deviceencoding.h"
#include "wyl/mediaext/codecs/devicethread.h"
#include "wyl/mediaext/codecs/ownencoder.h"

namespace rtcimp {

/// Encodes H.264 with a video device, in High profile. It fails when the device does not answer in time.
class DeviceEncoder final : public OwnEncoder {
 public:
  explicit DeviceEncoder(const VideoDevice& device);
  ~DeviceEncoder() override { DeviceEncoder::close(); }

 private:
  bool open(const webrtc::VideoCodec& settings, int cores) override;
  void close() override;
  void setRate(uint32_t bitsPerSecond, double picturesPerSecond) override;
  std::optional<SentPicture> encode(const webrtc::VideoFrame& frame, bool isKeyFrameWanted) override;

  bool begin();
  bool isRateFar() const;
  double atItsPace(uint32_t rate) const;

  const VideoDevice& device_;
  DeviceThread thread_;
  std::shared_ptr<DeviceEncoding> encoding_;  // Used and freed on the thread.
  DeviceEncoding::Format format_ = {};        // What it was opened with.
  double picturesPerSecond_ = 0;              // Those that really come.
  double openedFor_ = 0;                      // The target then.
  int64_t openedMs_ = 0;
  uint32_t target_ = 0;
  webrtc::BitrateAdjuster adjuster_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_DEVICEENCODER_H_
