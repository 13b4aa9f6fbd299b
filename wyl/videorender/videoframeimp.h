#ifndef WYL_VIDEORENDER_VIDEOFRAMEIMP_H_
#define WYL_VIDEORENDER_VIDEOFRAMEIMP_H_

#include "api/video/i420_buffer.h"
#include "api/video/video_frame.h"
#include "rtc_base/ref_counted_object.h"
#include "wyl/ivideoframe.h"

namespace rtcimp {

/// A frame of the media engine as applications see it. Shares its picture with the engine and with its clones until
/// somebody draws into it.
class VideoFrameImp final : public qelv::wyl::IVideoFrame {
 public:
  explicit VideoFrameImp(const webrtc::VideoFrame& frame);
  /// A black one.
  VideoFrameImp(int width, int height, int64_t timestampUs, webrtc::VideoRotation rotation);

  const webrtc::VideoFrame& videoFrame() const { return frame_; }

  int width() const override { return frame_.width(); }
  int height() const override { return frame_.height(); }
  bool isNativeFrame() const override { return !planes_; }
  const uint8_t* dataY() const override { return planes_ ? planes_->DataY() : nullptr; }
  const uint8_t* dataU() const override { return planes_ ? planes_->DataU() : nullptr; }
  const uint8_t* dataV() const override { return planes_ ? planes_->DataV() : nullptr; }
  uint8_t* mutableDataY() override { return planes_ ? own().MutableDataY() : nullptr; }
  uint8_t* mutableDataU() override { return planes_ ? own().MutableDataU() : nullptr; }
  uint8_t* mutableDataV() override { return planes_ ? own().MutableDataV() : nullptr; }
  int strideY() const override { return planes_ ? planes_->StrideY() : 0; }
  int strideU() const override { return planes_ ? planes_->StrideU() : 0; }
  int strideV() const override { return planes_ ? planes_->StrideV() : 0; }
  int rotation() const override { return frame_.rotation(); }
  int64_t timestampUs() const override { return frame_.timestamp_us(); }

  IVideoFrame* Clone() const override { return new VideoFrameImp(frame_); }
  IVideoFrame* Copy() const override { return Clone(); }
  int ConvertToRGB(uint32_t fourcc, uint8_t* buffer, size_t bufferSize, int stride) const override;
  IVideoFrame* CopyRange(int x, int y, int w, int h) const override;
  IVideoFrame* Stretch(int width, int height, bool interpolate, bool crop) const override;

 private:
  using OwnPicture = rtc::RefCountedObject<webrtc::I420Buffer>;

  VideoFrameImp(OwnPicture* picture, int64_t timestampUs, webrtc::VideoRotation rotation);

  /// The picture, after a copy if anybody else has it, too.
  webrtc::I420Buffer& own();

  webrtc::VideoFrame frame_;
  const webrtc::I420BufferInterface* planes_;  // Of `frame_`; null when it has none.
  OwnPicture* own_ = nullptr;                  // The same, when this frame has made it.
};

}  // namespace rtcimp

#endif  // WYL_VIDEORENDER_VIDEOFRAMEIMP_H_
