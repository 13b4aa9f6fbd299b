#ifndef WYL_MEDIAEXT_DEVICECAPTURER_H_
#define WYL_MEDIAEXT_DEVICECAPTURER_H_

#include <functional>
#include <memory>
#include <vector>

#include "modules/video_capture/video_capture.h"
#include "wyl/mediaext/capturedevice.h"

namespace rtcimp {

/// A camera that the media engine drives.
class DeviceCapturer : public VideoCapturer, private rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  using Module = rtc::scoped_refptr<webrtc::VideoCaptureModule>;

  /// The cameras that `info` lists. `open` makes the module of one, or null.
  static std::vector<CaptureDevice> Devices(const std::shared_ptr<webrtc::VideoCaptureModule::DeviceInfo>& info,
                                            const std::function<Module(const char* uniqueId)>& open);

  DeviceCapturer(Module module, const std::vector<qelv::wyl::CameraCapability>& capabilities);
  ~DeviceCapturer() override;

  /// A running camera changes to the new format.
  CaptureState Start(const cricket::VideoFormat& format) override;
  void Stop() override;

 private:
  void OnFrame(const webrtc::VideoFrame& frame) override { VideoCapturer::OnFrame(frame); }

  webrtc::Mutex lock_;  // The module does not guard itself.
  const Module module_ RTC_PT_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_DEVICECAPTURER_H_
