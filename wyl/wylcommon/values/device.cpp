#include "wyl/device.h"

#include "wyl/wylcommon/text/enumtext.h"

namespace qelv::wyl {
namespace {

std::string publication(const VideoDevice& device) {
  return device.description + "," + toString(device.status) + "," + toString(device.publishedQualities) + "]";
}

}  // namespace

std::string toString(DeviceStatus status) {
  return rtcimp::enumText(status, {"none", "ready", "published", "muted"}, "err");
}

std::string toString(CameraType type) { return rtcimp::enumText(type, {"unknow", "front", "back"}, "err"); }

std::string toString(ScreenType type) { return rtcimp::enumText(type, {"unknown", "srn", "app"}, "unknown"); }

std::string toString(const Device& device) {
  return "Device: [ name:" + device.name + " , id:" + device.id + ",realid:" + device.realid + "," +
         toString(device.status) + "]";
}

std::string toString(const Camera& camera) {
  return "Camera: [" + toString(camera.type) + " ,name:" + camera.name + " ,id:" + camera.id +
         " ,realid:" + camera.realid + "," + publication(camera);
}

std::string toString(const ScreenWindow& screen) {
  return "Screen: [" + toString(screen.type) + " ,name:" + screen.name + " , id:" + screen.id +
         " , realid:" + screen.realid + ", " + publication(screen);
}

}  // namespace qelv::wyl
