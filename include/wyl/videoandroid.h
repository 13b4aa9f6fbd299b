#ifndef WYL_VIDEOANDROID_H_
#define WYL_VIDEOANDROID_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"
#include "wyl/imvideo.h"

namespace qelv::wyl {

/// As `IMVideo::IListener`.
class MVideoAndroidListener {
 public:
  virtual ~MVideoAndroidListener() = default;

  /// With the rotation, which `IMVideo::IListener` is not told.
  virtual void onCameraCapabilityNotify(const std::string& deviceId, uint32_t width, uint32_t height, uint32_t fps,
                                        uint32_t rotation) = 0;
};

/// What `IMVideo` offers beside itself on devices that are turned in the hand and give cameras only to whom the user
/// allows it. Every `IMVideo` is one.
class WYL_API VideoAndroid : public IMVideo {
 public:
  /// Is called in place of `IMVideo::IListener::onCameraCapabilityNotify`.
  virtual int setAndroidListener(MVideoAndroidListener* listener) = 0;

  /// Looks for cameras that the application may use only now, and tells the room of them.
  virtual int reloadCamerasIfNone() = 0;
};

}  // namespace qelv::wyl

#endif  // WYL_VIDEOANDROID_H_
