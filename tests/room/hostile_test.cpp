#include <gtest/gtest.h>

#include "tests/service/pdu.h"
#include "tests/support/cameraroom.h"
#include "tests/support/participant.h"
#include "wyl/devicemanager.h"
#include "wyl/icameradevice.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"

namespace {

using qelv::wyl::DeviceStatus;
using qelv::wyl::IWYLEngine;
using wyltest::makePdu;

class HostileParticipantTest : public wyltest::CameraRoomTest {};

room_pdu::PubRoomResourceMsg publication(int nodeId, const std::string& deviceId, room_pdu::MediaType type) {
  room_pdu::PubRoomResourceMsg message;
  message.mutable_info()->set_owner_id(nodeId);
  message.mutable_info()->set_resource_id(deviceId);
  message.mutable_info()->mutable_stream()->set_stream_name("stream");
  message.mutable_info()->mutable_stream()->set_type(type);
  return message;
}

TEST_F(HostileParticipantTest, CannotTakeAnothersCameraNorEndTheProcess) {
  wyltest::Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onConnectionStatus 5");
  ASSERT_EQ(anna.video().publishLocalCamera(), WYL_Success);
  const std::string camera = anna.video().getCameraDevice()->getDefaultCamera().id;
  anna.hears("onPublishLocalResult 0 " + camera);

  constexpr int kMallory = 77;
  room_pdu::UserInfoMsg entry;
  entry.add_user()->set_user_id("mallory");
  entry.mutable_user(0)->set_node_id(kMallory);
  room_pdu::UserInfoMsg withCamera = entry, withMicrophone = entry;
  withCamera.mutable_user(0)->add_webcams()->set_id(camera);
  withMicrophone.mutable_user(0)->add_speakers()->set_id(camera);

  const struct {
    const char* what;
    room_pdu::Packet pdu;
  } kMessages[] = {
      {"joins", makePdu(room_pdu::USER_INFO_MSG, entry)},
      {"publishes a camera without an id",
       makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG, publication(kMallory, "", room_pdu::video), kMallory)},
      {"publishes a screen without an id",
       makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG, publication(kMallory, "", room_pdu::desktop), kMallory)},
      {"publishes hers",
       makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG, publication(kMallory, camera, room_pdu::video), kMallory)},
      {"ends that",
       makePdu(room_pdu::UNPUB_ROOM_RESOURCE_MSG, publication(kMallory, camera, room_pdu::video), kMallory)},
      {"has hers", makePdu(room_pdu::USER_INFO_MSG, withCamera, kMallory)},
      {"has it as a microphone", makePdu(room_pdu::USER_INFO_MSG, withMicrophone, kMallory)},
      {"has it, says the service", makePdu(room_pdu::USER_INFO_MSG, withCamera)},
  };
  for (const auto& [what, pdu] : kMessages) {
    SCOPED_TRACE(what);
    service_.room("lobby").send("anna", pdu);
    service_.room("lobby").send("anna", makePdu(room_pdu::PUBLIC_DATA, room_pdu::DATA(), kMallory));
    anna.hears("onPublicData  mallory");
    EXPECT_TRUE(anna.video().isCameraPublished(camera));
    EXPECT_EQ(anna.video().getCameraDevice()->getDefaultCamera().status, DeviceStatus::published);
  }
  EXPECT_EQ(anna.video().muteLocalCamera(camera), WYL_Success);
  IWYLEngine::Instance()->release();
}

}  // namespace
