#include "wyl/devicemanager/globaldevicemanagerimp.h"

#include "wyl/global/globalmanager.h"

namespace rtcimp {
namespace {

constexpr char kRegistryName[] = "rtcimp::GlobalDeviceManagerImp";

/// They stay for as long as the caller holds them: another thread may end the engine meanwhile.
std::shared_ptr<DeviceManagerImp> ownDevices() {
  const auto manager = GlobalManager::Instance().GetOrCreate<GlobalDeviceManagerImp>(kRegistryName);
  return {manager, &manager->devices()};
}

}  // namespace

GlobalDeviceManagerImp* GlobalDeviceManagerImp::Instance() {
  return GlobalManager::Instance().GetOrCreate<GlobalDeviceManagerImp>(kRegistryName).get();
}

qelv::wyl::MultiDeviceManager& devicesOf(qelv::wyl::MultiDeviceManager* ofRoom) {
  return ofRoom ? *ofRoom : GlobalDeviceManagerImp::Instance()->devices();
}

/// Those that the application has given a room keep their ids.
std::string realidOf(qelv::wyl::MultiDeviceManager* ofRoom, DeviceKind kind, const std::string& id) {
  return ofRoom ? "" : GlobalDeviceManagerImp::Instance()->devices().realidOf(kind, id);
}

}  // namespace rtcimp

namespace qelv::wyl {

using rtcimp::ownDevices;

GlobalDeviceManager* GlobalDeviceManager::Instance() { return rtcimp::GlobalDeviceManagerImp::Instance(); }

bool GlobalDeviceManager::GetCameras(std::vector<Camera>& cameras) { return ownDevices()->GetCameras(cameras); }
bool GlobalDeviceManager::GetMicphones(std::vector<Microphone>& microphones) {
  return ownDevices()->GetMicphones(microphones);
}
bool GlobalDeviceManager::GetSpeakers(std::vector<Speaker>& speakers) { return ownDevices()->GetSpeakers(speakers); }
bool GlobalDeviceManager::GetScreenWnds(std::vector<ScreenWindow>& screens) {
  return ownDevices()->GetScreenWnds(screens);
}
std::vector<CameraCapability> GlobalDeviceManager::GetCapabilities(const std::string& cameraId) {
  return ownDevices()->GetCapabilities(cameraId);
}
bool GlobalDeviceManager::GetFakeMicphone(Microphone& microphone) { return ownDevices()->GetFakeMicphone(microphone); }

bool GlobalDeviceManager::GetRecordingMicrophone(Microphone& microphone) {
  return ownDevices()->GetRecordingMicrophone(microphone);
}
bool GlobalDeviceManager::SetRecordingMicrophone(const Microphone& microphone) {
  return ownDevices()->SetRecordingMicrophone(microphone);
}
bool GlobalDeviceManager::GetPlayoutSpeaker(Speaker& speaker) { return ownDevices()->GetPlayoutSpeaker(speaker); }
bool GlobalDeviceManager::SetPlayoutSpeaker(const Speaker& speaker) { return ownDevices()->SetPlayoutSpeaker(speaker); }

bool GlobalDeviceManager::SetRecordingVolume(uint32_t percent) { return ownDevices()->SetRecordingVolume(percent); }
uint32_t GlobalDeviceManager::GetRecordingVolume() { return ownDevices()->GetRecordingVolume(); }
bool GlobalDeviceManager::SetPlayoutVolume(uint32_t percent) { return ownDevices()->SetPlayoutVolume(percent); }
uint32_t GlobalDeviceManager::GetPlayoutVolume() { return ownDevices()->GetPlayoutVolume(); }

}  // namespace qelv::wyl
