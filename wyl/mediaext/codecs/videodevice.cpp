#include "wyl/mediaext/codecs/videodevice.h"

#include <glob.h>

#include <atomic>
#include <map>
#include <mutex>

#include "api/video/i420_buffer.h"
#include "rtc_base/platform_thread.h"
#include "rtc_base/synchronization/mutex.h"
#include "wyl/log/log.h"
#include "wyl/mediaext/codecs/codeclibrary.h"
#include "wyl/mediaext/codecs/deviceencoding.h"

namespace rtcimp {
namespace {

using Option = VideoDevice::Option;

constexpr Option kVaapi[] = {{"async_depth", "1"}, {"rc_mode", "VBR"}};
constexpr Option kNvenc[] = {{"tune", "ull"},     {"profile", "high"}, {"rc", "vbr"},
                             {"forced-idr", "1"}, {"delay", "0"},      {"zerolatency", "1"}};
constexpr Option kProcessor[] = {{"preset", "faster"}, {"tune", "zerolatency"}, {"forced-idr", "1"}};

constexpr VideoDevice kDevices[] = {
    {"/dev/dri/renderD*", "h264_vaapi", "h264", AV_PIX_FMT_VAAPI, AV_HWDEVICE_TYPE_VAAPI, kVaapi},
    {"/dev/video*", "h264_v4l2m2m", "h264_v4l2m2m", AV_PIX_FMT_NV12, AV_HWDEVICE_TYPE_NONE},
    {"/dev/nvidia*", "h264_nvenc", "h264_cuvid", AV_PIX_FMT_CUDA, AV_HWDEVICE_TYPE_CUDA, kNvenc},
    {"/", "libx264", "h264", AV_PIX_FMT_NV12, AV_HWDEVICE_TYPE_NONE, kProcessor},
};

std::atomic<const VideoDevice*> used = nullptr;

bool isHere(const VideoDevice& device) {
  glob_t files = {};
  const bool isAny = glob(device.files, 0, nullptr, &files) == 0;
  globfree(&files);
  return isAny;
}

/// Many open, and fail with the first picture.
bool works(const VideoDevice& device) {
  const auto encoding = DeviceEncoding::Open(
      device, {.width = 640, .height = 480, .picturesPerSecond = 30, .bitsPerSecond = 500'000, .burst = 1.5});
  const auto picture = webrtc::I420Buffer::Create(640, 480);
  webrtc::I420Buffer::SetBlack(picture.get());
  return encoding && encoding->encode(*picture, /*isKeyFrameWanted=*/true);
}

void look() {
  for (const VideoDevice& device : VideoDevices().first(std::size(kDevices) - 1)) {
    if (!isHere(device) || !LoadCodecLibrary() || !works(device)) continue;
    WYL_LOG(INFO) << "H.264 in hardware: " << device.encoder;
    return UseVideoDevice(&device);
  }
  WYL_LOG(INFO) << "no hardware for H.264";
}

}  // namespace

std::span<const VideoDevice> VideoDevices() { return kDevices; }

/// It stays open: that takes long, and drivers do not like to end with the process.
Av<AVBufferRef> MemoryOf(const VideoDevice& device) {
  static auto& lock = *new webrtc::Mutex;
  static auto& opened = *new std::map<AVHWDeviceType, AVBufferRef*>;
  webrtc::MutexLock locked(&lock);
  AVBufferRef*& memory = opened[device.memory];
  const bool isOpen = memory || av_hwdevice_ctx_create(&memory, device.memory, nullptr, nullptr, 0) >= 0;
  return Av<AVBufferRef>(isOpen ? av_buffer_ref(memory) : nullptr);
}

void LookForVideoDevice() {
  static std::once_flag once;
  std::call_once(once, [] { rtc::PlatformThread::SpawnDetached(look, "VideoDeviceSearch"); });
}

void UseVideoDevice(const VideoDevice* device) { used = device; }

const VideoDevice* UsedVideoDevice() { return used; }

}  // namespace rtcimp
