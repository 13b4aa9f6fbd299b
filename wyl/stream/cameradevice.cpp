#include "wyl/stream/cameradevice.h"

#include <algorithm>
#include <utility>

#include "absl/strings/ascii.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using qelv::wyl::Camera;
using qelv::wyl::CameraCapability;
using qelv::wyl::CameraType;

constexpr uint32_t kUsualFps = 15;  // Of a camera whose driver does not know its frame rate.

std::vector<CameraCapability> differentCapabilities(const CaptureDevice& device) {
  std::vector<CameraCapability> different;
  for (CameraCapability capability : device.capabilities()) {
    if (capability.maxFPS == 0) capability.maxFPS = kUsualFps;
    const bool isKnown = std::ranges::any_of(different, [&](const CameraCapability& known) {
      return known.width == capability.width && known.height == capability.height && known.maxFPS == capability.maxFPS;
    });
    if (!isKnown) different.push_back(capability);  // Drivers list a size once for each pixel format.
  }
  return different;
}

}  // namespace

bool GetCameras(std::vector<Camera>& cameras, const DeviceIdMapper& mapId, const std::vector<CaptureDevice>& devices) {
  if (devices.empty()) {
    WYL_LOG(WARNING) << "Has not found a device.";
    return false;
  }
  for (size_t i = 0; i < devices.size(); ++i) {
    const CaptureDevice& device = devices[i];
    const bool isListed = std::ranges::any_of(
        cameras, [&](const Camera& listed) { return listed.realid == device.uniqueId && listed.name == device.name; });
    if (isListed) {
      WYL_LOG(INFO) << "multiple id. muliple,realid=" << device.uniqueId << ",name=" << device.name;
      continue;
    }

    Camera camera;
    camera.id = mapId ? mapId(device.uniqueId) : device.uniqueId;
    camera.realid = device.uniqueId;
    camera.name = device.name;
    camera.status = qelv::wyl::DeviceStatus::ready;
    camera.index = static_cast<int32_t>(i);
    camera.deviceQualities.setCapabilities(differentCapabilities(device));
    camera.type = GetCameraTypeByName(device.name);
    WYL_LOG(INFO) << "camera: id=" << camera.id << ",realid=" << camera.realid << ",name=" << camera.name
                  << ",type=" << static_cast<int>(camera.type);
    cameras.push_back(std::move(camera));
  }
  std::ranges::sort(cameras, {}, &Camera::name);
  return true;
}

std::vector<CameraCapability> GetCapabilitiesById(const std::string& uniqueId,
                                                  const std::vector<CaptureDevice>& devices) {
  const auto device = std::ranges::find(devices, uniqueId, &CaptureDevice::uniqueId);
  if (device == devices.end()) return {};
  std::vector<CameraCapability> capabilities = differentCapabilities(*device);
  WYL_LOG(INFO) << "sz=" << capabilities.size();
  return capabilities;
}

CameraType GetCameraTypeByName(const std::string& name) {
  const std::string lowerCase = absl::AsciiStrToLower(name);
  if (lowerCase.find("front") != std::string::npos) return CameraType::front;
  if (lowerCase.find("back") != std::string::npos) return CameraType::back;
  return CameraType::unknown;
}

}  // namespace rtcimp
