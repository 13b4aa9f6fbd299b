#include <gmock/gmock.h>

#include <atomic>

#include "tests/service/pdu.h"
#include "tests/support/cameraroom.h"
#include "tests/support/event.h"
#include "tests/support/loggedlines.h"
#include "tests/support/participant.h"
#include "tests/support/patience.h"
#include "wyl/devicemanager.h"
#include "wyl/icameradevice.h"
#include "wyl/imaudio.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/participantlimit.h"

namespace {

using qelv::wyl::DeviceStatus;
using qelv::wyl::IMAudio;
using qelv::wyl::IWYLEngine;
using rtcimp::ParticipantLimit;
using wyltest::makePdu;

constexpr int kMallory = 77, kBob = 78;

class HostileParticipantTest : public wyltest::CameraRoomTest {};

/// Of somebody who is in the room.
room_pdu::UserInfo entryOf(const char* userId, int nodeId) {
  room_pdu::UserInfo entry;
  entry.set_user_id(userId);
  entry.set_node_id(nodeId);
  return entry;
}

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

  room_pdu::UserInfoMsg entry;
  *entry.add_user() = entryOf("mallory", kMallory);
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

/// With the node id that the service signs with.
class ImpostorTest : public wyltest::CameraRoomTest, public testing::WithParamInterface<int> {
 protected:
  ImpostorTest() : CameraRoomTest({.node = GetParam()}) {}
};
INSTANTIATE_TEST_SUITE_P(WithAnotherNodeOrTheSame, ImpostorTest, testing::Values(0, kMallory));

TEST_P(ImpostorTest, NobodyPassesForTheService) {
  wyltest::Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onConnectionStatus 5");
  room_pdu::UserInfoMsg entry;
  *entry.add_user() = entryOf("mallory", kMallory);
  service_.room("lobby").send("anna", makePdu(room_pdu::USER_INFO_MSG, entry));

  room_pdu::InviteRoomRep1 invitation;
  invitation.set_result(WYL_Success);
  invitation.set_node_id(kMallory);
  invitation.set_ice_ufrag("mallory's");
  room_pdu::CloseRoomRep closed;
  closed.set_result(WYL_Success);
  service_.room("lobby").send("anna", makePdu(room_pdu::INVITE_ROOM_REP1, invitation, kMallory));
  service_.room("lobby").send("anna", makePdu(room_pdu::CLOSE_ROOM_REP, closed, kMallory));
  service_.room("lobby").send("anna", makePdu(room_pdu::REJOIN_ROOM_MSG, room_pdu::RejoinRoomMsg(), kMallory));
  service_.room("lobby").send("anna", makePdu(room_pdu::PUBLIC_DATA, room_pdu::DATA(), kMallory));
  anna.hears("onPublicData  mallory");
  IWYLEngine::Instance()->release();
  EXPECT_THAT(anna.heard(), testing::Not(testing::Contains(testing::StartsWith("onLeaveIndication"))));
  EXPECT_THAT(anna.heard(), testing::Contains(testing::StartsWith("onConnectionStatus")).Times(2));
}

TEST_F(HostileParticipantTest, CannotHideSomebodyByNamingHisDevicesFirst) {
  wyltest::Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onConnectionStatus 5");

  room_pdu::UserInfoMsg list;
  for (const auto& [name, node] : {std::pair("mallory", kMallory), std::pair("bob", kBob)}) {
    room_pdu::UserInfo& entry = *list.add_user();
    entry = entryOf(name, node);
    entry.add_webcams()->set_id("bob's camera");
    entry.add_speakers()->set_id("bob's microphone");
  }
  service_.room("lobby").send("anna", makePdu(room_pdu::USER_INFO_MSG, list));
  for (const int node : {kMallory, kBob}) {
    const auto camera = publication(node, "bob's camera", room_pdu::video);
    const auto microphone = publication(node, "bob's microphone", room_pdu::audio);
    service_.room("lobby").send("anna", makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG, camera, node));
    service_.room("lobby").send("anna", makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG, microphone, node));
  }
  service_.room("lobby").send("anna", makePdu(room_pdu::PUBLIC_DATA, room_pdu::DATA(), kBob));
  anna.hears("onPublicData  bob");

  for (const char* const owner : {"mallory", "bob"}) {
    std::vector<qelv::wyl::Camera> cameras;
    anna.video().getCameraDevice()->getRemoteCameras(owner, cameras);
    ASSERT_EQ(cameras.size(), 1u) << owner;
    EXPECT_EQ(anna.video().getOwnerId(cameras[0].id), owner);
    EXPECT_EQ(anna.video().subscribe(cameras[0].id), WYL_Success) << owner;
    EXPECT_TRUE(IMAudio::getAudio(anna.room)->isAudioPublished(owner)) << owner;
  }
  IWYLEngine::Instance()->release();
}

TEST_F(HostileParticipantTest, CannotHaveMoreThanARoomBears) {
  wyltest::Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onConnectionStatus 5");

  constexpr size_t kKeyLength = 60'000;
  const wyltest::LoggedLines log(rtc::LS_WARNING);
  const auto send = [&](room_pdu::RoomPduType type, const google::protobuf::MessageLite& body, int from = kMallory) {
    service_.room("lobby").send("anna", makePdu(type, body, from));
  };
  room_pdu::UserInfoMsg entry;
  *entry.add_user() = entryOf("mallory", kMallory);
  send(room_pdu::USER_INFO_MSG, entry, /*from=*/0);
  for (size_t i = 0; i < 2 * ParticipantLimit::kMedia.most; ++i) {
    send(room_pdu::PUB_ROOM_RESOURCE_MSG, publication(kMallory, "p" + std::to_string(i), room_pdu::video));
  }
  for (size_t i = 0; i < 2 * ParticipantLimit::kDevices.most; ++i) {
    room_pdu::AddWebcamMsg message;
    message.set_node_id(kMallory);
    message.mutable_webcam()->set_id("c" + std::to_string(i));
    send(room_pdu::ADD_WEBCAM_MSG, message);
  }
  for (size_t i = 0; i < 2 * ParticipantLimit::kAppData.most / kKeyLength; ++i) {
    room_pdu::RoomDataInfo message;
    message.add_kvs()->set_key(std::to_string(i) + std::string(kKeyLength, 'k'));
    send(room_pdu::ROOM_DATA_INFO, message);
  }
  send(room_pdu::PUBLIC_DATA, room_pdu::DATA());
  anna.hears("onPublicData  mallory");

  std::vector<qelv::wyl::Camera> published, known;
  anna.video().getPublishedCameras(published);
  EXPECT_EQ(published.size(), ParticipantLimit::kMedia.most);
  anna.video().getCameraDevice()->getRemoteCameras("mallory", known);
  EXPECT_EQ(known.size() + ParticipantLimit::kMedia.most, ParticipantLimit::kDevices.most);
  EXPECT_EQ(log.with("dropped: more than").size(), 3u);
  IWYLEngine::Instance()->release();
}

TEST_F(HostileParticipantTest, CannotKeepWhatOthersHaveWrittenFromWhoJoinsLater) {
  wyltest::Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onJoinResult 0");
  int number = 0;  // What mallory has written leaves no room for anything in his share.
  for (const auto& [count, length] : {std::pair(300, 60'000), std::pair(100, 600), std::pair(10, 1)}) {
    for (int i = 0; i < count; ++i) {
      room_pdu::RoomDataInfo message;
      message.add_kvs()->set_key(std::to_string(++number));
      message.mutable_kvs(0)->set_value(std::string(length, 'x'));
      service_.room("lobby").send("anna", makePdu(room_pdu::ROOM_DATA_INFO, message));
    }
  }
  room_pdu::RoomDataInfo message;
  message.add_kvs()->set_key("speaker");
  message.mutable_kvs(0)->set_value("bob");
  service_.room("lobby").send("anna", makePdu(room_pdu::ROOM_DATA_INFO, message));
  anna.hears("onAppDataNotify speaker bob");
  IWYLEngine::Instance()->release();
}

TEST_F(HostileParticipantTest, CannotMakeOthersWaitForLongWhileHeMakesASlowApplicationHearMuch) {
  wyltest::Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onJoinResult 0");
  room_pdu::UserInfoMsg list;
  *list.add_user() = entryOf("mallory", kMallory);
  *list.add_user() = entryOf("bob", kBob);
  service_.room("lobby").send("anna", makePdu(room_pdu::USER_INFO_MSG, list));
  anna.hears("onUserJoinNotify bob");

  wyltest::Event slow;
  std::atomic<int> calls{0};
  anna.whenCalled = [&] {
    if (calls++ == 0) slow.waited();
  };
  room_pdu::RoomDataInfo nothing;
  constexpr int kPairs = 25'000, kMessages = 40;
  for (int i = 0; i < kPairs; ++i) nothing.add_kvs();
  for (int i = 0; i < kMessages; ++i) {
    service_.room("lobby").send("anna", makePdu(room_pdu::ROOM_DATA_INFO, nothing, kMallory));
  }
  room_pdu::DATA word;
  word.set_content("hello");
  service_.room("lobby").send("anna", makePdu(room_pdu::PUBLIC_DATA, word, kBob));
  room_pdu::RoomDataInfo last;
  last.add_kvs()->set_key("last");
  last.mutable_kvs(0)->set_value("one");
  service_.room("lobby").send("anna", makePdu(room_pdu::ROOM_DATA_INFO, last));
  EXPECT_TRUE(wyltest::comesTrue([&] { return anna.room->getAppData("last") == "one"; }));
  slow.happened();
  anna.hears("onPublicData hello bob");
  EXPECT_LT(calls, kPairs * kMessages * 2 / 3);
  IWYLEngine::Instance()->release();
}

}  // namespace
