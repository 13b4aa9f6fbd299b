#include "tests/service/mediaserver.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/socket.h>

#include <random>
#include <thread>

#include "modules/rtp_rtcp/source/rtp_header_extensions.h"
#include "modules/rtp_rtcp/source/rtp_packet.h"
#include "tests/service/media/delivery.h"
#include "tests/service/media/numbering.h"
#include "tests/service/media/stun.h"
#include "tests/service/standinservice.h"
#include "tests/service/tests/engineclient.h"
#include "tests/service/tests/rawclient.h"

namespace wyltest {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr int kAnna = 1;
constexpr int kBob = 2;
constexpr int kCarol = 3;

class MediaServerTest : public testing::Test {
 protected:
  MediaServerTest() { loop_.start(); }
  ~MediaServerTest() override { loop_.stop(); }

  std::unique_ptr<EngineClient> connect(int nodeId, const std::string& protocol = "udp") {
    auto client = std::make_unique<EngineClient>(server_.admit(nodeId), protocol);
    EXPECT_EQ(server_.nextConnected(), nodeId);
    return client;
  }

  const ServiceSettings settings_;
  EventLoop loop_;
  MediaServer server_{loop_, settings_};
};

TEST_F(MediaServerTest, HandsOnStreamsAndTellsTheirSendersHowMuchArrives) {
  const auto anna = connect(kAnna, "udp");
  const auto bob = connect(kBob, "tcp");
  EXPECT_THAT(server_.connected(), ElementsAre(kAnna, kBob));

  const cricket::StreamParams stream = anna->publish();
  EXPECT_EQ(server_.nextStream().ssrc, stream.first_ssrc());
  bob->subscribe(stream);
  server_.forward(kAnna, stream.ssrcs, kBob);
  double estimate = 0;
  for (int i = 0; i < 300 && estimate < 1e6; ++i) {
    bob->awaitPictures(1);
    estimate = anna->bandwidthEstimate();
  }
  EXPECT_GT(estimate, 1e6) << "begins at 0.3e6, and sinks when nobody reports";
}

TEST_F(MediaServerTest, AReceiverGetsWhatItMissesAndNothingThatItNoLongerWants) {
  const auto anna = connect(kAnna);
  const auto bob = connect(kBob);
  const auto carol = connect(kCarol);
  const cricket::StreamParams stream = anna->publish();
  server_.loseEvery(1, kBob);
  for (const auto& [client, nodeId] : {std::pair(bob.get(), kBob), std::pair(carol.get(), kCarol)}) {
    client->subscribe(stream);
    server_.forward(kAnna, stream.ssrcs, nodeId);
  }
  carol->awaitPictures(10);  // Only the first of them can be shown without the ones before.

  server_.loseEvery(10, kBob);
  server_.stopForwarding(kAnna, stream.first_ssrc(), kCarol);
  const uint64_t sentToCarol = server_.sentTo(kCarol)[stream.first_ssrc()].packets;
  bob->awaitPictures(20);
  EXPECT_GT(sentToCarol, 10u);
  EXPECT_EQ(server_.sentTo(kCarol)[stream.first_ssrc()].packets, sentToCarol);
}

TEST_F(MediaServerTest, OfAStreamInTwoSizesAReceiverGetsTheLargerThatItMayHave) {
  const auto anna = connect(kAnna);
  const auto bob = connect(kBob);
  const cricket::StreamParams stream = anna->publish(/*layers=*/2);
  bob->subscribe(stream);
  server_.forward(kAnna, stream.ssrcs, kBob);
  bob->awaitPicture(640);
  server_.forward(kAnna, {stream.first_ssrc()}, kBob);
  bob->awaitPicture(320);
  server_.forward(kAnna, stream.ssrcs, kBob);
  bob->awaitPicture(640);
}

TEST_F(MediaServerTest, GoesOnWhereItWasWhenItComesBack) {
  const auto anna = connect(kAnna);
  const auto bob = connect(kBob);
  const cricket::StreamParams stream = anna->publish();
  bob->subscribe(stream);
  server_.forward(kAnna, stream.ssrcs, kBob);
  bob->awaitPictures(1);

  server_.disappear();
  EXPECT_THAT(server_.connected(), IsEmpty());
  server_.comeBack();
  EXPECT_THAT((std::set{server_.nextConnected(), server_.nextConnected()}), SizeIs(2));
  bob->awaitPictures(10);
}

TEST_F(MediaServerTest, AnInvitationIsGoodForOneConnectionAfterTheOther) {
  const MediaServer::Invitation invitation = server_.admit(kAnna);
  for (int i = 0; i < 2; ++i) {
    const EngineClient anna(invitation);
    EXPECT_EQ(server_.nextConnected(), kAnna);
  }
}

TEST(StandInMediaTest, RoomsInviteWhoJoinsAndDismissWhoLeaves) {
  StandInService service;
  RawSignalClient user(service.ports().room);
  const std::string accessToken = service.accessToken();
  user.askToOpen(accessToken);
  user.openReply();
  user.askToJoin(accessToken, "1", "anna");
  const room_pdu::InviteRoomRep1 reply = user.joinReply();

  const EngineClient anna({.iceUfrag = reply.ice_ufrag(),
                           .icePassword = reply.ice_pwd(),
                           .fingerprint = reply.finger_print(),
                           .setup = reply.setup(),
                           .candidates = user.mediaCandidates()});
  EXPECT_EQ(service.media().nextConnected(), reply.node_id());

  room_pdu::UserMsg goodbye;
  goodbye.set_node_id(0);
  goodbye.set_opt(room_pdu::leave);
  user.send(makePdu(room_pdu::USER_MSG, goodbye));
  service.room().next(room_pdu::USER_MSG);
  EXPECT_THAT(service.media().connected(), IsEmpty());
}

TEST(StandInMediaTest, WhoeverSpeaksIsHeardHoweverManyPacketsCome) {
  StandInService service;
  const auto invitation = service.media().admit(kAnna);
  const std::string packet = nominatingRequest(invitation.iceUfrag + ":x", invitation.icePassword);
  std::vector<std::jthread> senders(4);
  for (std::jthread& sender : senders) {
    sender = std::jthread([&packet, port = service.ports().media](const std::stop_token& end) {
      const Descriptor socket(::socket(AF_INET, SOCK_DGRAM, 0));
      const sockaddr_in server = {AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
      while (!end.stop_requested()) {
        sendto(socket.get(), packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr*>(&server),
               sizeof(server));
      }
    });
  }
  for (int i = 0; i < 10; ++i) {
    RawSignalClient user(service.ports().room);
    user.askToOpen(service.accessToken());
    user.openReply();
  }
}

TEST(StandInMediaTest, NumbersGoOnAfterALongPause) {
  const struct {
    uint16_t number, sent;
  } packets[] = {
      {65534, 65534}, {1, 1}, {65535, 65535}, {3, 3}, {40000, 5}, {40001, 6}, {500, 8},
  };
  Numbering numbering;
  for (const auto& [number, sent] : packets) {
    EXPECT_EQ(numbering.toReceiver(number), sent);
    EXPECT_EQ(numbering.toSender(sent), number);
  }
  numbering.toReceiver(503);
  EXPECT_EQ(numbering.toSender(10), 502);
  EXPECT_EQ(numbering.toSender(7), std::nullopt);
  EXPECT_EQ(numbering.toReceiver(499), std::nullopt) << "another one was sent under that number";
}

TEST(StandInMediaTest, WhateverSomebodySendsIsNumberedWhereOthersReadIt) {
  webrtc::RtpHeaderExtensionMap extensions;
  extensions.Register<webrtc::TransportSequenceNumber>(5);
  std::minstd_rand dice;
  const auto anyOf = [&](const std::vector<int>& numbers) { return numbers[dice() % numbers.size()]; };
  int whole = 0;
  for (int i = 0; i < 20'000; ++i) {
    const int words = anyOf({0, 1, 2, 5});
    std::string others = numberBytes(anyOf({0xBEDE, 0x1000, 0x1005, 0x2000}), 2) + numberBytes(words, 2);
    for (int byte = 0; byte < 4 * words; ++byte)
      others += static_cast<char>(anyOf({0, 1, 2, 3, 5, 0x10, 0x51, 0x52, 0xF0}));
    std::string bytes = RtpPacket({.type = 96, .number = 1, .time = 0, .ssrc = 1}, "content").bytes();
    bytes.replace(12, 8, others);
    bytes.front() = static_cast<char>(anyOf({0x80, 0x90, 0xB0, 0xA0, 0x91}));
    bytes.back() = static_cast<char>(anyOf({0, 1, 7, 8, 40}));

    RtpPacket packet(bytes);
    webrtc::RtpPacket read(&extensions);
    ASSERT_EQ(packet.isWhole(), read.Parse(rtc::CopyOnWriteBuffer(bytes))) << testing::PrintToString(bytes);
    if (!packet.isWhole()) continue;
    ++whole;
    packet.setTransportNumber(1234);
    ASSERT_TRUE(read.Parse(rtc::CopyOnWriteBuffer(packet.bytes())));
    ASSERT_EQ(read.GetExtension<webrtc::TransportSequenceNumber>(), 1234) << testing::PrintToString(bytes);
  }
  EXPECT_GT(whole, 1000);
}

TEST(StandInMediaTest, NobodyMissesWhatIsLeftOut) {
  Numbering numbering;
  EXPECT_EQ(numbering.toReceiver(65534), 65534);
  numbering.leaveOut(65535);
  EXPECT_EQ(numbering.toReceiver(0), 65535);
  EXPECT_EQ(numbering.toReceiver(2), 1);
  numbering.leaveOut(1);  // It is late, and its place was left free.
  numbering.leaveOut(4);  // The one before it may still come.
  EXPECT_EQ(numbering.toReceiver(3), 2);
  EXPECT_EQ(numbering.toReceiver(5), 4);
  EXPECT_EQ(numbering.toSender(4), 5);
}

TEST(StandInMediaTest, APictureThatDidNotFitComesBackWithAKeyFrame) {
  constexpr uint32_t kStream = 1000;
  const auto packet = [](const std::string& content) {
    return RtpPacket({.type = 96, .number = 1, .time = 0, .ssrc = kStream}, content);
  };
  const RtpPacket keyFrame = packet(std::string("\x10\0\0\0\x9d\x01\x2a", 7)), other = packet("\x10\x01");
  Delivery delivery;
  delivery.setSizes({kStream}, kStream);
  EXPECT_TRUE(delivery.takes(other));
  delivery.setFitting(0);
  EXPECT_FALSE(delivery.takes(keyFrame) || delivery.wants(kStream));
  delivery.setFitting(1);
  EXPECT_TRUE(delivery.wants(kStream));
  EXPECT_FALSE(delivery.takes(other));
  EXPECT_TRUE(delivery.takes(keyFrame));
  EXPECT_TRUE(delivery.takes(other));
}

}  // namespace
}  // namespace wyltest
