/*
 * Describes devices as plain values that can be copied. Device holds what all have in common,
 * VideoDevice adds qualities, and Camera and ScreenWindow each add a type to that. The toString
 * overloads turn the enums and devices into text.
 */
#ifndef WYL_DEVICE_H_
#define WYL_DEVICE_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"
#include "wyl/videooption.h"

namespace qelv::wyl {

enum class DeviceStatus : int32_t { none = 0, ready = 1, published = 2, muted = 3 };
enum class CameraType : int32_t { unknown = 0, front = 1, back = 2 };
enum class ScreenType : int32_t { unknown = 0, screen = 1, app = 2 };

struct WYL_API Device {
  std::string id;      ///< The id that the kit and the room use.
  std::string realid;  ///< The system's own id.
  std::string name;
  DeviceStatus status = DeviceStatus::none;
  int32_t index = 0;
};

// Without members of their own, but separate types: a speaker cannot be passed where a microphone
// is expected.
struct WYL_API Microphone : Device {};
struct WYL_API Speaker : Device {};

struct WYL_API VideoDevice : Device {
  int32_t level = 0;
  std::string description;
  VideoDeviceOptions deviceQualities;      ///< What the device can capture.
  PublishVideoOptions publishedQualities;  ///< What is published of it.
};

struct WYL_API Camera : VideoDevice {
  CameraType type = CameraType::unknown;
};

struct WYL_API ScreenWindow : VideoDevice {
  ScreenType type = ScreenType::unknown;
};

struct WYL_API AudioParams {
  uint32_t channel = 1;
  uint32_t sampleRate = 44100;
  uint32_t bitrate = 96000;
};

WYL_API std::string toString(DeviceStatus status);
WYL_API std::string toString(CameraType type);
WYL_API std::string toString(ScreenType type);
// Also takes microphones and speakers, through their base; cameras and screens go to the closer
// overloads below.
WYL_API std::string toString(const Device& device);
WYL_API std::string toString(const Camera& camera);
WYL_API std::string toString(const ScreenWindow& screen);

}  // namespace qelv::wyl

#endif  // WYL_DEVICE_H_
