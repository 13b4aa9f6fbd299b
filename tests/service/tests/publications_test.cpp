#include "tests/service/publications.h"

#include <gmock/gmock.h>

#include "tests/service/standinservice.h"
#include "tests/service/tests/engineclient.h"
#include "tests/service/tests/rawclient.h"

namespace wyltest {
namespace {

using testing::IsEmpty;

/// Is in room "1", with a media connection.
class Person : public RawSignalClient {
 public:
  Person(StandInService& service, const std::string& userId) : RawSignalClient(service.ports().room) {
    const std::string accessToken = service.accessToken();
    askToOpen(accessToken);
    openReply();
    askToJoin(accessToken, "1", userId);
    const room_pdu::InviteRoomRep1 reply = joinReply();
    receive<room_pdu::UserInfoMsg>(room_pdu::USER_INFO_MSG);
    nodeId = reply.node_id();
    media.emplace(MediaServer::Invitation{.iceUfrag = reply.ice_ufrag(),
                                          .icePassword = reply.ice_pwd(),
                                          .fingerprint = reply.finger_print(),
                                          .setup = reply.setup(),
                                          .candidates = mediaCandidates()});
    EXPECT_EQ(service.media().nextConnected(), nodeId);
  }

  /// Returns the result.
  int publish(const room_pdu::RoomResourceInfo& info) {
    room_pdu::PubRoomResourceMsg request;
    *request.mutable_info() = info;
    request.set_id(7);
    send(makePdu(room_pdu::PUB_ROOM_RESOURCE_MSG, request));
    const auto reply = receive<room_pdu::PubRoomResourceMsgRep>(room_pdu::PUB_ROOM_RESOURCE_MSG_REP);
    EXPECT_EQ(reply.id(), 7);
    return reply.result();
  }

  void unpublish(const room_pdu::RoomResourceInfo& info) {
    room_pdu::UnpubRoomResourceMsg message;
    *message.mutable_info() = info;
    send(makePdu(room_pdu::UNPUB_ROOM_RESOURCE_MSG, message));
  }

  int subscribe(const room_pdu::RoomResourceInfo& info, int quality) {
    room_pdu::SubRoomResourceMsg request;
    *request.mutable_info() = info;
    request.set_sub_node_id(nodeId);
    request.set_id(8);
    request.set_video_level(quality);
    send(makePdu(room_pdu::SUB_ROOM_RESOURCE_MSG, request));
    const auto reply = receive<room_pdu::SubRoomResourceMsgRep>(room_pdu::SUB_ROOM_RESOURCE_MSG_REP);
    EXPECT_EQ(reply.id(), 8);
    return reply.result();
  }

  int nodeId = 0;
  std::optional<EngineClient> media;
};

room_pdu::RoomResourceInfo cameraOf(const Person& owner, const cricket::StreamParams& stream) {
  room_pdu::RoomResourceInfo info;
  info.set_resource_id("camera");
  info.set_owner_id(owner.nodeId);
  info.mutable_stream()->set_stream_name("track");
  info.mutable_stream()->set_type(room_pdu::video);
  std::string lines = "a=ssrc-group:SIM";
  for (const uint32_t ssrc : stream.ssrcs) lines += " " + std::to_string(ssrc);
  info.mutable_stream()->set_sdp(lines + "\r\na=ssrc:" + std::to_string(stream.first_ssrc()) + " cname:x\r\n");
  return info;
}

TEST(StandInPublicationsTest, WhoSubscribesGetsThePicturesUntilTheyEnd) {
  StandInService service;
  Person anna(service, "anna");
  const cricket::StreamParams stream = anna.media->publish(/*layers=*/2);
  const room_pdu::RoomResourceInfo camera = cameraOf(anna, stream);
  EXPECT_EQ(anna.publish(camera), 0);
  EXPECT_EQ(anna.receive().type(), room_pdu::PUB_ROOM_RESOURCE_MSG) << "everybody hears of it";

  Person bob(service, "bob");
  const auto published = bob.receive<room_pdu::RoomResourceInfos>(room_pdu::ROOM_RESOURCE_INFOS);
  ASSERT_EQ(published.resource_infos_size(), 1);
  EXPECT_EQ(published.resource_infos(0).resource_id(), "camera");
  bob.media->subscribe(stream);
  EXPECT_EQ(bob.subscribe(published.resource_infos(0), /*quality=*/2), 0);
  bob.media->awaitPicture(320);
  EXPECT_EQ(bob.subscribe(published.resource_infos(0), /*quality=*/4), 0);
  bob.media->awaitPicture(640);

  room_pdu::UnsubRoomResourceMsg enough;
  *enough.mutable_info() = camera;
  bob.send(makePdu(room_pdu::UNSUB_ROOM_RESOURCE_MSG, enough));
  anna.receive();
  for (const int sizes : {1, 2, 0}) {
    const auto news = anna.receive<room_pdu::UserStreamActive>(room_pdu::USER_STREAM_ACTIVE);
    EXPECT_EQ(news.active_base() == room_pdu::StreamActiveStatusActive, sizes >= 1);
    EXPECT_EQ(news.active_ass1() == room_pdu::StreamActiveStatusActive, sizes >= 2);
  }

  anna.unpublish(camera);
  EXPECT_EQ(bob.receive<room_pdu::UnpubRoomResourceMsg>(room_pdu::UNPUB_ROOM_RESOURCE_MSG).info().owner_id(),
            anna.nodeId);
  EXPECT_EQ(bob.subscribe(camera, 4), 404);
  EXPECT_THAT(service.room("1").publications(), IsEmpty());
}

TEST(StandInPublicationsTest, NobodyTakesTheStreamsOfAnother) {
  StandInService service;
  Person anna(service, "anna"), mallory(service, "mallory");
  anna.receive();
  const cricket::StreamParams stream = cricket::StreamParams::CreateLegacy(5);
  EXPECT_EQ(anna.publish(cameraOf(anna, stream)), 0);
  mallory.receive();
  EXPECT_EQ(mallory.publish(cameraOf(anna, stream)), 400);
  for (const uint32_t ssrc : {4, 5, 6}) {  // Parity comes under the one after the picture's.
    const auto camera = cameraOf(mallory, cricket::StreamParams::CreateLegacy(ssrc));
    EXPECT_EQ(mallory.publish(camera), 400) << "viewers could not tell them apart";
  }
  room_pdu::RoomResourceInfo camera = cameraOf(mallory, cricket::StreamParams::CreateLegacy(8));
  camera.mutable_stream()->mutable_sdp()->append("a=ssrc-group:FID 8 5\r\n");
  EXPECT_EQ(mallory.publish(camera), 400);
}

TEST(StandInPublicationsTest, NobodyPublishesMoreThanOthersTake) {
  constexpr uint32_t kMost = 64;
  StandInService service;
  Person mallory(service, "mallory");
  for (uint32_t i = 0; i <= kMost; ++i) {
    room_pdu::RoomResourceInfo camera = cameraOf(mallory, cricket::StreamParams::CreateLegacy(10 + 2 * i));
    camera.set_resource_id(std::to_string(i));
    EXPECT_EQ(mallory.publish(camera), i < kMost ? 0 : 400);
    if (i < kMost) mallory.receive();
  }
  cricket::StreamParams sizes;
  for (uint32_t ssrc = 1000; ssrc < 1100; ++ssrc) sizes.ssrcs.push_back(ssrc);
  room_pdu::RoomResourceInfo again = cameraOf(mallory, sizes);
  again.set_resource_id("0");
  EXPECT_EQ(mallory.publish(again), 400);
}

TEST(StandInPublicationsTest, APictureInASingleSizeIsAsLargeAsSomebodyWantsIt) {
  constexpr int kLow = 2, kHigh = 4;
  StandInService service;
  Person anna(service, "anna"), bob(service, "bob"), carol(service, "carol");
  bob.receive();
  const room_pdu::RoomResourceInfo camera = cameraOf(anna, cricket::StreamParams::CreateLegacy(1));
  for (int i = 0; i < 2; ++i) anna.receive();
  anna.publish(camera);
  for (Person* const person : {&anna, &bob, &carol}) person->receive();
  for (Person* const viewer : {&bob, &carol}) EXPECT_EQ(viewer->subscribe(camera, kHigh), 0);

  const auto wish = [&](Person& viewer, int quality) {
    room_pdu::ModifyResourceReq request;
    *request.mutable_info() = camera;
    request.set_video_level(quality);
    viewer.send(makePdu(room_pdu::MODIFY_RESOURCE_REQ, request));
  };
  const auto heard = [&] {
    return anna.receive<room_pdu::ModifyResourceReq>(room_pdu::MODIFY_RESOURCE_REQ).video_level();
  };
  wish(bob, kLow);  // Carol wants more.
  service.room("1").remove("carol", 808);
  EXPECT_EQ(anna.receive().type(), room_pdu::USER_MSG);
  EXPECT_EQ(heard(), kLow);
  wish(bob, kHigh);
  EXPECT_EQ(heard(), kHigh);
  EXPECT_EQ(bob.receive().type(), room_pdu::USER_MSG);
  EXPECT_EQ(bob.subscribe(camera, kLow), 0);  // As clients do that come back.
  EXPECT_EQ(heard(), kLow);
  service.room("1").remove("bob", 808);
  EXPECT_EQ(anna.receive().type(), room_pdu::USER_MSG);
  EXPECT_EQ(heard(), kHigh);
}

TEST(StandInPublicationsTest, AUsersDevicesAreInTheListAndChangeOnlyByTheirOwner) {
  StandInService service;
  Person anna(service, "anna");
  Person bob(service, "bob");
  anna.receive();

  room_pdu::AddWebcamMsg added;
  added.set_node_id(anna.nodeId);
  added.mutable_webcam()->set_id("camera");
  added.mutable_webcam()->set_name("Front");
  bob.send(makePdu(room_pdu::ADD_WEBCAM_MSG, added));
  anna.send(makePdu(room_pdu::ADD_WEBCAM_MSG, added));
  room_pdu::AddSpeakerMsg microphone;
  microphone.set_node_id(anna.nodeId);
  microphone.mutable_speaker()->set_id("microphone");
  microphone.mutable_speaker()->set_name("Built in");
  anna.send(makePdu(room_pdu::ADD_SPEAKER_MSG, microphone));
  room_pdu::UpdateSpeakerMsg muted;
  muted.set_node_id(anna.nodeId);
  muted.mutable_speaker()->set_id("microphone");
  muted.mutable_speaker()->set_name("Anna");
  muted.mutable_speaker()->set_status(room_pdu::muted);
  anna.send(makePdu(room_pdu::UPDATE_SPEAKER_MSG, muted));
  for (const auto type : {room_pdu::ADD_WEBCAM_MSG, room_pdu::ADD_SPEAKER_MSG, room_pdu::UPDATE_SPEAKER_MSG}) {
    EXPECT_EQ(bob.receive().type(), type);
  }

  const room_pdu::UserInfo known = service.room("1").users()["anna"];
  ASSERT_EQ(known.webcams_size(), 1);
  ASSERT_EQ(known.speakers_size(), 1);
  EXPECT_EQ(known.speakers(0).name(), "Built in");
  EXPECT_EQ(known.speakers(0).status(), room_pdu::muted);
  room_pdu::RemoveWebcamMsg removed;
  removed.set_node_id(anna.nodeId);
  removed.set_resource_id("camera");
  anna.send(makePdu(room_pdu::REMOVE_WEBCAM_MSG, removed));
  EXPECT_EQ(bob.receive().type(), room_pdu::REMOVE_WEBCAM_MSG);
  EXPECT_EQ(service.room("1").users()["anna"].webcams_size(), 0);
}

TEST(StandInPublicationsTest, EndWithTheirUserAndWithTheirStreams) {
  StandInService service;
  Person bob(service, "bob");
  {
    Person anna(service, "anna");
    EXPECT_EQ(bob.receive().type(), room_pdu::USER_INFO_MSG);
    room_pdu::RoomResourceInfo camera = cameraOf(anna, cricket::StreamParams::CreateLegacy(1));
    service.room("1").refuseMedia(500);
    EXPECT_EQ(anna.publish(camera), 500);
    service.room("1").refuseMedia(0);
    EXPECT_EQ(anna.publish(camera), 0);
    EXPECT_EQ(bob.receive().type(), room_pdu::PUB_ROOM_RESOURCE_MSG);

    anna.receive();
    EXPECT_EQ(anna.publish(camera), 0) << "asks again";
    camera = cameraOf(anna, cricket::StreamParams::CreateLegacy(2));
    EXPECT_EQ(anna.publish(camera), 0) << "has connected anew";
    EXPECT_EQ(bob.receive().type(), room_pdu::UNPUB_ROOM_RESOURCE_MSG);
    EXPECT_EQ(bob.receive().type(), room_pdu::PUB_ROOM_RESOURCE_MSG);
  }
  service.room("1").remove("anna", 808);
  EXPECT_EQ(bob.receive().type(), room_pdu::USER_MSG);
  EXPECT_EQ(bob.receive().type(), room_pdu::UNPUB_ROOM_RESOURCE_MSG);
}

}  // namespace
}  // namespace wyltest
