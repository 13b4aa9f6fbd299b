#ifndef WYL_DEVICEMANAGER_GLOBALDEVICEMANAGERIMP_H_
#define WYL_DEVICEMANAGER_GLOBALDEVICEMANAGERIMP_H_

#include <string>

#include "wyl/devicemanager/devicemanagerimp.h"

namespace rtcimp {

/// The process's own devices. Its listeners are those of `devices`.
class GlobalDeviceManagerImp : public qelv::wyl::GlobalDeviceManager {
 public:
  /// Made by the first call. Lives until the global registry is destroyed.
  static GlobalDeviceManagerImp* Instance();

  DeviceManagerImp& devices() { return devices_; }

  void registerCameraListener(qelv::wyl::CameraListener* listener) override {
    devices_.registerCameraListener(listener);
  }
  void registerMicrophoneListener(qelv::wyl::MicrophoneListener* listener) override {
    devices_.registerMicrophoneListener(listener);
  }
  void registerSpeakerListener(qelv::wyl::SpeakerListener* listener) override {
    devices_.registerSpeakerListener(listener);
  }
  void unregisterCameraListener(qelv::wyl::CameraListener* listener) override {
    devices_.unregisterCameraListener(listener);
  }
  void unregisterMicrophoneListener(qelv::wyl::MicrophoneListener* listener) override {
    devices_.unregisterMicrophoneListener(listener);
  }
  void unregisterSpeakerListener(qelv::wyl::SpeakerListener* listener) override {
    devices_.unregisterSpeakerListener(listener);
  }

 private:
  DeviceManagerImp devices_{/*tellsChoices=*/false};
};

}  // namespace rtcimp

#endif  // WYL_DEVICEMANAGER_GLOBALDEVICEMANAGERIMP_H_
