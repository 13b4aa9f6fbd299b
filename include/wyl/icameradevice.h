#ifndef WYL_ICAMERADEVICE_H_
#define WYL_ICAMERADEVICE_H_

#include <string>
#include <vector>

#include "wyl/device.h"
#include "wyl/export.h"
#include "wyl/imodule.h"

namespace qelv::wyl {

/// The cameras of a room: those of this machine and those of the other participants. What it gives out are copies; a
/// camera that there is not has an empty `id`.
///
/// Its own cameras are known from the first join on.
class WYL_API ICameraDevice : public IModule {
 public:
  /// Called on "SignalThread", one call at a time. May call the kit; must not block.
  class IListener {
   public:
    virtual ~IListener() = default;

    /// Of this machine.
    virtual void onCameraPlugin(const Camera& /*camera*/) {}
    virtual void onCameraPlugout(const Camera& /*camera*/) {}
  };

  /// Replaces the listener; nullptr removes it. Waits for a callback that is running, unless called from within one:
  /// the old listener is not called after this returns.
  virtual int setListener(IListener* listener) = 0;

  /// Anybody's.
  virtual Camera getCamera(const std::string& deviceId) = 0;
  virtual CameraType getCameraType(const std::string& deviceId) = 0;

  /// What a camera of this machine can capture.
  virtual std::vector<CameraCapability> getCameraCapability(const std::string& deviceId) = 0;

  /// The camera that is meant where a call of `IMVideo` names none. At first it is the first one; a camera that is
  /// plugged in takes its place, unless it is being published.
  virtual Camera getDefaultCamera() = 0;
  virtual int setDefaultCamera(const std::string& deviceId) = 0;
  virtual int setDefaultCamera(CameraType type) = 0;

  /// Treats a camera of this machine as if it was unplugged, until the next join.
  virtual int deleteLocalCamera(const std::string& deviceId) = 0;

  // Lists are added to what the caller's vector holds.
  virtual int getLocalCameras(std::vector<Camera>& cameras) = 0;
  virtual Camera getLocalCamera(CameraType type) = 0;
  virtual int getRemoteCameras(const std::string& userId, std::vector<Camera>& cameras) = 0;
};

}  // namespace qelv::wyl

#endif  // WYL_ICAMERADEVICE_H_
