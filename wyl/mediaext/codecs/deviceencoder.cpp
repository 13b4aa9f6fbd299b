#include "wyl/mediaext/codecs/deviceencoder.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "rtc_base/time_utils.h"

namespace rtcimp {
namespace {

using webrtc::TimeDelta;

constexpr TimeDelta kLongestOpening = TimeDelta::Millis(500), kLongestPicture = TimeDelta::Millis(250);

// Of the wanted rate: devices tend to put out more than they are told.
constexpr float kLowestRate = 0.5F, kHighestRate = 0.95F;

constexpr double kCameraBurst = 1.5, kScreenBurst = 4;

// No device changes its rate without a key frame, and few change it at all while they are open.
constexpr double kRateWorthOpening = 0.07;
constexpr int64_t kBetweenOpeningsMs = 4'000;

}  // namespace

DeviceEncoder::DeviceEncoder(const VideoDevice& device)
    : OwnEncoder({.codec = webrtc::kVideoCodecH264,
                  .library = device.encoder,
                  .finestQuantiser = 28,
                  .coarsestQuantiser = 39,
                  .isHardware = true}),
      device_(device),
      adjuster_(kLowestRate, kHighestRate) {}

bool DeviceEncoder::open(const webrtc::VideoCodec& settings, int /*cores*/) {
  const bool isScreen = settings.mode == webrtc::VideoCodecMode::kScreensharing;
  format_ = {.width = settings.width,
             .height = settings.height,
             .picturesPerSecond = static_cast<int>(settings.maxFramerate),
             .burst = isScreen ? kScreenBurst : kCameraBurst};
  return begin();
}

bool DeviceEncoder::begin() {
  close();
  format_.bitsPerSecond = static_cast<uint32_t>(atItsPace(adjuster_.GetAdjustedBitrateBps()));
  openedFor_ = atItsPace(target_);
  openedMs_ = rtc::TimeMillis();
  auto opened =
      thread_.run([&device = device_,
                   format = format_] { return std::shared_ptr<DeviceEncoding>(DeviceEncoding::Open(device, format)); },
                  kLongestOpening);
  if (opened) encoding_ = std::move(*opened);
  return encoding_ != nullptr;
}

void DeviceEncoder::close() {
  if (encoding_) thread_.run([old = std::exchange(encoding_, nullptr)] { return true; }, kLongestOpening);
}

void DeviceEncoder::setRate(uint32_t bitsPerSecond, double picturesPerSecond) {
  picturesPerSecond_ = picturesPerSecond;
  target_ = bitsPerSecond;
  adjuster_.SetTargetBitrateBps(target_);
}

/// Devices give each picture its part of a second, however many there are.
double DeviceEncoder::atItsPace(uint32_t rate) const {
  return rate * format_.picturesPerSecond / std::max(picturesPerSecond_, 1.0);
}

std::optional<SentPicture> DeviceEncoder::encode(const webrtc::VideoFrame& frame, bool isKeyFrameWanted) {
  if (isRateFar() && !begin()) return std::nullopt;
  auto picture = thread_.run([encoding = encoding_, pixels = frame.video_frame_buffer()->ToI420(),
                              isKeyFrameWanted] { return encoding->encode(*pixels, isKeyFrameWanted); },
                             kLongestPicture);
  if (!picture || !*picture) return std::nullopt;
  const size_t usual = static_cast<size_t>(target_ / (8 * std::max(picturesPerSecond_, 1.0)));
  adjuster_.Update((*picture)->isKeyFrame ? usual : (*picture)->data->size());  // Most are no key frames.
  return std::move(*picture);
}

/// Less has to be sent at once. All else can wait, also the adjuster, which knows little right after an opening.
bool DeviceEncoder::isRateFar() const {
  if (atItsPace(target_) < openedFor_ * (1 - kRateWorthOpening)) return true;
  const double change = atItsPace(adjuster_.GetAdjustedBitrateBps()) / format_.bitsPerSecond - 1;
  return std::abs(change) > kRateWorthOpening && rtc::TimeMillis() - openedMs_ > kBetweenOpeningsMs;
}

}  // namespace rtcimp
