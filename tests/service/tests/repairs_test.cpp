// What the media server does about losses, seen by clients whose packets are made by hand.

#include <gmock/gmock.h>

#include "tests/service/media/parity.h"
#include "tests/service/media/rtcp.h"
#include "tests/service/media/transportfeedback.h"
#include "tests/service/tests/rawmediaclient.h"
#include "tests/support/arrivals.h"
#include "tests/support/patience.h"
#include "wyl/mediaext/rsfec/rsfecdecoder.h"

namespace wyltest {
namespace {

using testing::ElementsAre;
using testing::Gt;
using testing::SizeIs;

constexpr int kAnna = 1, kBob = 2;
constexpr uint32_t kStream = 1000;
constexpr int kPicture = 96, kParity = 125, kSound = 111;  // Payload types.

class RepairsTest : public testing::Test {
 protected:
  /// Waits for what comes, and says what it likes.
  struct Person {
    Person(RepairsTest& test, int nodeId)
        : loop(test.clientLoop_),
          connection(loop, test.server_, test.server_.admit(nodeId, kParity), [this](std::string_view packet) {
            std::string plain = connection.decipher(packet);
            isRtcp(plain) ? reports.add(plain) : media.add(RtpPacket(plain));
          }) {
      test.server_.nextConnected();
    }

    void send(const std::string& plain) {
      loop.run([&] { connection.send(plain); });
    }
    RtpPacket next(uint32_t ssrc, uint16_t number) {
      return media.next([&](const RtpPacket& p) { return p.ssrc() == ssrc && p.number() == number; }, "packet");
    }

    EventLoop& loop;
    Arrivals<RtpPacket> media;
    Arrivals<std::string> reports;
    RawMediaClient connection;
  };

  RepairsTest() {
    serverLoop_.start();
    clientLoop_.start();
  }
  ~RepairsTest() override {
    clientLoop_.stop();
    serverLoop_.stop();
  }

  static RtpPacket packet(uint16_t number, int type = kPicture) {
    RtpPacket packet({.type = type, .number = number, .time = 3000, .ssrc = kStream},
                     "content " + std::to_string(number));
    packet.setTransportNumber(number);
    return packet;
  }

  /// On the first 40 packets, each fifth of which is lost.
  static std::string reportOfLosses() {
    TransportFeedback feedback;
    for (uint16_t number = 1; number <= 40; ++number) {
      if (number % 5 != 2) feedback.add(number, TransportFeedback::Clock::now());
    }
    return feedback.take(kStream);
  }

  EventLoop serverLoop_, clientLoop_;
  const ServiceSettings settings_;
  MediaServer server_{serverLoop_, settings_};
};

TEST_F(RepairsTest, WhatIsLostOnTheWayUpIsRebuiltFromTheSendersParity) {
  Person anna(*this, kAnna), bob(*this, kBob);
  server_.forward(kAnna, {kStream}, kBob);
  Parity parity;
  for (uint16_t number = 1; number <= 3; ++number) {
    if (number != 2) anna.send(packet(number).bytes());
    for (const RtpPacket& more : parity.add(packet(number), /*loss=*/50, kParity)) anna.send(more.bytes());
  }
  EXPECT_EQ(bob.next(kStream, 2).payload(), "content 2");
  EXPECT_THAT(server_.sentBy(kAnna)[kStream + 1].packets, Gt(0u));
}

TEST_F(RepairsTest, WhatCannotBeRebuiltIsAskedFromTheSender) {
  Person anna(*this, kAnna), bob(*this, kBob);
  server_.forward(kAnna, {kStream}, kBob);
  anna.send(packet(1).bytes());
  anna.send(packet(3).bytes());
  anna.reports.next([](const std::string& report) { return readRtcp(report).missing.contains(kStream); }, "request");
  anna.send(packet(2).bytes());
  EXPECT_EQ(bob.next(kStream, 2).payload(), "content 2");
}

TEST_F(RepairsTest, ALinkCanBeCutWhileItIsInUse) {
  Person anna(*this, kAnna), bob(*this, kBob);
  server_.forward(kAnna, {kStream}, kBob);
  server_.changeLinks(kAnna, {.loss = 1});
  for (uint16_t number : {1, 1, 2}) anna.send(packet(number).bytes());
  ASSERT_TRUE(comesTrue([&] { return server_.sentBy(kAnna)[kStream].packets >= 3; }));
  EXPECT_EQ(server_.sentBy(kAnna)[kStream].repeatedBytes, server_.sentBy(kAnna)[kStream].bytes / 3);

  server_.changeLinks(kAnna, {});
  anna.send(packet(3).bytes());
  bob.next(kStream, 3);
  EXPECT_THAT(bob.media.all([](const RtpPacket&) { return true; }), SizeIs(1));
}

TEST_F(RepairsTest, AReceiverGetsParityOnceItReportsLosses) {
  Person anna(*this, kAnna), bob(*this, kBob);
  server_.forward(kAnna, {kStream}, kBob);
  for (uint16_t number = 1; number <= 40; ++number) anna.send(packet(number).bytes());
  bob.next(kStream, 40);
  EXPECT_EQ(server_.sentTo(kBob)[kStream + 1].packets, 0u);

  bob.send(reportOfLosses());
  for (uint16_t number = 41; number <= 43; ++number) anna.send(packet(number).bytes());
  rtcfec::RsfecDecoder decoder;
  decoder.AddMediaPacket(bob.next(kStream, 41).lasting());
  decoder.AddMediaPacket(bob.next(kStream, 43).lasting());
  const RtpPacket parity = bob.next(kStream + 1, 1);
  const std::vector<uint8_t> payload(parity.payload().begin(), parity.payload().end());
  EXPECT_THAT(decoder.AddFecPacket(payload, parity.time()), ElementsAre(bob.next(kStream, 42).lasting()));
}

TEST_F(RepairsTest, AReceiverOfWhomNothingIsKnownLimitsNobody) {
  Person anna(*this, kAnna), bob(*this, kBob);
  server_.forward(kAnna, {kStream}, kBob);
  anna.send(packet(1).bytes());
  const auto isLimit = [](const std::string& report) { return report.find("REMB") != std::string::npos; };
  EXPECT_EQ(anna.reports.next(isLimit, "limit"), rateLimit(20'000'000, kStream));
}

TEST_F(RepairsTest, WhoSpeaksHearsHowMuchTheWorstListenerLoses) {
  Person anna(*this, kAnna), bob(*this, kBob);
  server_.forward(kAnna, {kStream}, kBob);
  for (uint16_t number = 1; number <= 40; ++number) anna.send(packet(number, kSound).bytes());
  bob.next(kStream, 40);
  bob.send(reportOfLosses());
  for (uint16_t number = 41; number <= 200; ++number) anna.send(packet(number, kSound).bytes());
  const auto tellsOfLosses = [](const std::string& report) {
    constexpr size_t kShare = 12;  // Where it is, in parts of 256.
    return report[1] == static_cast<char>(RtcpType::kReceiverReport) && report.size() > kShare && report[kShare] == 51;
  };
  anna.reports.next(tellsOfLosses, "report of losses");
}

}  // namespace
}  // namespace wyltest
