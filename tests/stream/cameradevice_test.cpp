#include "wyl/stream/cameradevice.h"

#include <gmock/gmock.h>

namespace {

using qelv::wyl::Camera;
using qelv::wyl::CameraCapability;
using qelv::wyl::CameraType;
using qelv::wyl::toString;
using rtcimp::CaptureDevice;
using rtcimp::GetCameras;
using rtcimp::GetCapabilitiesById;
using testing::ElementsAre;

CaptureDevice device(const std::string& uniqueId, const std::string& name,
                     const std::vector<CameraCapability>& capabilities = {}) {
  return {uniqueId, name, [capabilities] { return capabilities; }, [] { return nullptr; }};
}

TEST(CameraDeviceTest, ListsEachCameraOnceAndSortsByName) {
  std::vector<Camera> cameras(1);
  cameras[0].name = "b, listed before";
  const std::vector<CaptureDevice> devices = {device("1", "a front camera"), device("2", "Back camera", {{640, 480}}),
                                              device("1", "a front camera"), device("1", "a camera for the dark")};
  const auto mapId = [](const std::string& uniqueId) { return "public " + uniqueId; };

  EXPECT_TRUE(GetCameras(cameras, mapId, devices));
  EXPECT_TRUE(GetCameras(cameras, mapId, devices));

  EXPECT_THAT(
      cameras,
      ElementsAre(testing::Field(&Camera::name, "Back camera"), testing::Field(&Camera::name, "a camera for the dark"),
                  testing::Field(&Camera::name, "a front camera"), testing::Field(&Camera::name, "b, listed before")));
  EXPECT_EQ(cameras[0].id, "public 2");
  EXPECT_EQ(cameras[0].realid, "2");
  EXPECT_EQ(cameras[0].index, 1);
  EXPECT_EQ(cameras[0].status, qelv::wyl::DeviceStatus::ready);
  EXPECT_EQ(cameras[0].type, CameraType::back);
  EXPECT_TRUE(cameras[0].deviceQualities.hasCapability({640, 480}));
}

TEST(CameraDeviceTest, AMachineWithoutCamerasLeavesTheListAlone) {
  std::vector<Camera> cameras(1);
  EXPECT_FALSE(GetCameras(cameras, nullptr, {}));
  EXPECT_EQ(cameras.size(), 1u);
}

TEST(CameraDeviceTest, ListsEachCapabilityOnceInTheOrderOfTheCamera) {
  const std::vector<CaptureDevice> devices = {
      device("1", "camera", {{1280, 720, 30, 90}, {640, 480, 0}, {1280, 720, 30, 90}, {640, 480, 0}, {640, 480, 30}})};
  std::vector<std::string> capabilities;
  for (const CameraCapability& capability : GetCapabilitiesById("1", devices)) {
    capabilities.push_back(toString(capability) + " " + std::to_string(capability.rotation));
  }
  EXPECT_THAT(capabilities, ElementsAre(toString({1280, 720, 30}) + " 90", toString({640, 480, 15}) + " 0",
                                        toString({640, 480, 30}) + " 0"));
  EXPECT_TRUE(GetCapabilitiesById("", devices).empty());
}

TEST(CameraDeviceTest, TheNameTellsWhereTheCameraLooks) {
  EXPECT_EQ(rtcimp::GetCameraTypeByName("Integrated FRONT camera, not back"), CameraType::front);
  EXPECT_EQ(rtcimp::GetCameraTypeByName("Back"), CameraType::back);
  EXPECT_EQ(rtcimp::GetCameraTypeByName("USB camera"), CameraType::unknown);
}

}  // namespace
