#include "wyl/iroom.h"

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "tests/service/pdu.h"
#include "tests/service/standinservice.h"
#include "tests/support/clock.h"
#include "tests/support/event.h"
#include "tests/support/participant.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"
#include "wyl/roomoption.h"

namespace qelv::wyl {
namespace {

using testing::IsEmpty;
using testing::StartsWith;
using wyltest::Participant;

/// After which a lost connection is renewed, in milliseconds.
constexpr int kRetry = 3000;

/// An engine that is logged in.
class RoomTest : public testing::Test, private IWYLEngine::IListener {
 protected:
  RoomTest() : RoomTest(wyltest::ServiceSettings{}) {}
  explicit RoomTest(wyltest::ServiceSettings settings) : service_(std::move(settings)) {
    IWYLEngine::Instance()->init(this, service_.url(), "demo", "demo-secret");
    EXPECT_TRUE(loggedIn_.waited());
  }

  /// Before the participants of a test go, whom rooms would call.
  static void endEngine() { IWYLEngine::Instance()->release(); }

  wyltest::StandInService service_;

 private:
  void onInitResult(int /*result*/) override { loggedIn_.happened(); }

  wyltest::Event loggedIn_;
};

TEST_F(RoomTest, ReportsAJoinToItsCallbackOrToTheListener) {
  Participant anna("lobby", "anna");
  std::promise<int> result;
  const auto callback = [&](const std::string& roomId, int value) {
    EXPECT_EQ(roomId, "lobby");
    result.set_value(value);
  };
  ASSERT_EQ(anna.room->join(anna.self, "", callback), WYL_Success);
  EXPECT_EQ(result.get_future().get(), WYL_Success);
  EXPECT_TRUE(anna.room->isWorking());
  ASSERT_EQ(anna.join(), WYL_Success);  // Once more: there is nothing to do.
  anna.hears("onJoinResult 0");
  EXPECT_THAT(anna.heard(), testing::Contains("onJoinResult 0").Times(1));
  endEngine();
}

TEST_F(RoomTest, ConnectsItsMediaAndSaysSo) {
  Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join(), WYL_Success);
  anna.hears("onConnectionStatus 4");
  anna.hears("onConnectionStatus 5");
  EXPECT_THAT(service_.media().connected(), testing::SizeIs(1));

  anna.room->leave(0);
  EXPECT_EQ(anna.room->reConnect(), WYL_Error_Wrong_Status);
  ASSERT_EQ(anna.room->reJoin(), WYL_Success);
  anna.hears("onConnectionStatus 5");
  service_.room().disappear();
  anna.hears("onConnectionStatus 1");
  EXPECT_EQ(anna.room->reConnect(), WYL_Success);  // Of media, which have a connection.
  service_.room().comeBack();
  wyltest::Clock::skip(kRetry);
  anna.hears("onConnectionStatus 2");
  EXPECT_EQ(anna.room->reConnect(), WYL_Success);
  anna.hears("onConnectionStatus 1");
  anna.hears("onConnectionStatus 2");
  endEngine();
}

TEST_F(RoomTest, SaysWhyAJoinFailedAndCanTryAgain) {
  service_.room("lobby").setPassword("sesame");
  Participant anna("lobby", "anna");
  ASSERT_EQ(anna.join("open"), WYL_Success);
  anna.hears("onJoinResult 602");
  EXPECT_FALSE(anna.room->isWorking());
  EXPECT_EQ(anna.room->sendPublicData("data", 4), WYL_Error_Wrong_Status);
  ASSERT_EQ(anna.join("sesame"), WYL_Success);
  anna.hears("onJoinResult 0");

  anna.room->leave(0);

  service_.room("lobby").ignoreJoins(true);
  ASSERT_EQ(anna.join("sesame"), WYL_Success);
  while (service_.room().received(room_pdu::INVITE_ROOM_REQ1).size() < 3) std::this_thread::yield();
  wyltest::Clock::skip(10'000);
  anna.hears("onJoinResult 1014");

  EXPECT_EQ(anna.room->join({.userId = "a{b"}, ""), WYL_Error_Invalid_Arg);
  EXPECT_EQ(IRoom::obtain(""), nullptr);
  endEngine();
  EXPECT_EQ(IRoom::obtain("lobby"), nullptr);
  endEngine();
}

TEST_F(RoomTest, TakesTheWayThatItsOptionsSay) {
  const struct {
    const char* useWebSocket;
    std::string customAddress;
  } cases[] = {{"false", ""}, {"true", ""}, {"false", service_.roomAddress()}, {"false", service_.webSocketUrl()}};
  for (const auto& c : cases) {
    Participant anna("lobby", "anna");
    anna.room->setOption(ro_use_websocket, c.useWebSocket);
    anna.room->setOption(ro_custom_server_address, c.customAddress);
    ASSERT_EQ(anna.join(), WYL_Success);
    anna.hears("onJoinResult 0");
    anna.room->release();
  }
  endEngine();
}

TEST_F(RoomTest, AReleasedRoomIsSilent) {
  for (int round = 0; round < 50; ++round) {  // The answers come before, during and after the release.
    Participant anna("lobby", "anna" + std::to_string(round));
    ASSERT_EQ(anna.join(), WYL_Success);
    if (round % 3 == 0) anna.hears("onJoinResult 0");
    anna.room->release();  // A later callback would use a dead object.
  }
  endEngine();
}

TEST_F(RoomTest, ComesBackWhenTheServerHasForgottenEverybody) {
  Participant anna("lobby", "anna"), bob("lobby", "bob");
  for (Participant* participant : {&anna, &bob}) {
    participant->room->setOption(ro_rejoin_window, "-1");
    participant->join();
    participant->hears("onJoinResult 0");
    participant->hears("onConnectionStatus 5");
  }
  anna.hears("onUserJoinNotify bob");
  ASSERT_EQ(anna.users().updateSelfUserData("mine"), WYL_Success);
  bob.hears("onUserDataNotify mine anna");

  service_.room().forget();
  for (Participant* participant : {&anna, &bob}) participant->hears("onConnectionStatus 1");
  wyltest::Clock::skip(kRetry);
  for (Participant* participant : {&anna, &bob}) {
    participant->hears("onConnectionStatus 2");
    participant->hears("onConnectionStatus 5");  // With a media server that did not know them either.
  }
  bob.hears("onUserUpdateNotify anna anna");
  EXPECT_EQ(bob.users().getUser("anna").userData, "mine");
  EXPECT_EQ(bob.chat().sendPublicMessage("still here?"), WYL_Success);
  anna.hears("onPublicMessage still here? bob");
  endEngine();
}

TEST_F(RoomTest, FinishesAJoinThatTheServerWantsAnew) {
  service_.room("lobby").ignoreJoins(true);
  Participant anna("lobby", "anna");
  anna.join();
  service_.room().next(room_pdu::INVITE_ROOM_REQ1);
  service_.room("lobby").ignoreJoins(false);
  room_pdu::RejoinRoomMsg rejoin;
  rejoin.set_room_id("lobby");
  service_.room().send(wyltest::makePdu(room_pdu::REJOIN_ROOM_MSG, rejoin));
  anna.hears("onJoinResult 0");
  endEngine();
  EXPECT_THAT(anna.heard(), testing::Not(testing::Contains("onConnectionStatus 1")));
}

TEST_F(RoomTest, TakesTheMediaKeysOfTheLastReply) {
  Participant anna("lobby", "anna");
  anna.join();
  anna.hears("onConnectionStatus 5");
  const int node = service_.room("lobby").users().at("anna").node_id();
  const wyltest::MediaServer::Invitation media = service_.media().admit(node);
  room_pdu::InviteRoomRep1 reply;
  reply.set_result(WYL_Success);
  reply.set_node_id(node);
  reply.set_ice_ufrag(media.iceUfrag);
  reply.set_ice_pwd(media.icePassword);
  reply.set_finger_print(media.fingerprint);
  reply.set_setup(media.setup);
  room_pdu::CandidateMsg1 candidate;
  candidate.set_sdp_mid("audio");
  candidate.set_candidate(media.candidates.front());
  service_.room().send(wyltest::makePdu(room_pdu::INVITE_ROOM_REP1, reply));
  service_.room().send(wyltest::makePdu(room_pdu::CANDIDATE_MSG1, candidate));
  anna.hears("onConnectionStatus 5");
  endEngine();
  EXPECT_THAT(anna.heard(), testing::Contains("onJoinResult 0").Times(1));
}

TEST_F(RoomTest, HearsOnceThatItWasClosedAndStaysOut) {
  Participant anna("lobby", "anna"), bob("lobby", "bob");
  for (Participant* participant : {&anna, &bob}) {
    participant->room->setOption(ro_rejoin_window, "-1");
    participant->join();
    participant->hears("onJoinResult 0");
  }
  EXPECT_EQ(anna.room->close(), WYL_Success);
  anna.hears("onLeaveIndication 810 ");
  bob.hears("onLeaveIndication 810 ");
  service_.room().refuse(401);
  service_.room().cutConnections();
  bob.hears("onConnectionStatus 1");
  wyltest::Clock::skip(kRetry);
  bob.hears("onConnectionStatus 3");
  endEngine();
  EXPECT_THAT(bob.heard(), testing::Contains(StartsWith("onLeaveIndication")).Times(1));
}

TEST_F(RoomTest, StaysOutAfterARemovalWhateverTheServerForgets) {
  Participant anna("lobby", "anna");
  anna.join();
  anna.hears("onJoinResult 0");
  service_.room("lobby").remove("anna", 7);
  anna.hears("onLeaveIndication 7 ");

  service_.room().forget();
  anna.hears("onConnectionStatus 1");
  wyltest::Clock::skip(kRetry);
  anna.hears("onConnectionStatus 2");  // And is asked to join anew.
  room_pdu::RoomDataInfo data;
  data.set_room_id("lobby");
  data.add_kvs()->set_key("later");
  service_.room().send(wyltest::makePdu(room_pdu::ROOM_DATA_INFO, data));
  anna.hears("onAppDataNotify later ");
  EXPECT_THAT(service_.room("lobby").users(), IsEmpty());
  endEngine();
}

TEST_F(RoomTest, TwoHundredSeeEachOther) {
  constexpr int kUsers = 200;
  std::vector<std::unique_ptr<Participant>> participants;
  for (int i = 0; i < kUsers; ++i) {
    participants.push_back(std::make_unique<Participant>("lobby", "user" + std::to_string(i)));
    participants.back()->join();
  }
  for (const auto& participant : participants) {
    for (const auto& other : participants) {
      if (other != participant) participant->hears("onUserJoinNotify " + other->self.userId);
    }
    EXPECT_EQ(participant->users().getParticipantsCount(), kUsers - 1U);
  }
  endEngine();
}

TEST_F(RoomTest, DeliversEveryMessageOnceAndInOrder) {
  constexpr int kMessages = 9'000;
  Participant anna("lobby", "anna"), bob("lobby", "bob");
  anna.join();
  bob.join();
  anna.hears("onUserJoinNotify bob");
  bob.hears("onUserJoinNotify anna");
  for (int i = 0; i < kMessages; ++i) ASSERT_EQ(anna.chat().sendPublicMessage(std::to_string(i)), WYL_Success);
  bob.hears("onPublicMessage " + std::to_string(kMessages - 1) + " anna");
  endEngine();

  int next = 0;
  for (const std::string& heard : bob.heard()) {
    if (heard.starts_with("onPublicMessage")) {
      ASSERT_EQ(heard, "onPublicMessage " + std::to_string(next++) + " anna");
    }
  }
  EXPECT_EQ(next, kMessages);
}

TEST_F(RoomTest, TakesCallsFromManyThreadsAndFromCallbacks) {
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([i] {
      for (int round = 0; round < 20; ++round) {
        Participant own("lobby", "user" + std::to_string(i));
        own.whenCalled = [&own] {
          own.users().getSelfUser();
          own.chat().sendPublicMessage("from a callback");
          if (own.room->isWorking()) own.room->leave(0);
        };
        own.join();
        std::thread other([&own] { own.room->leave(0); });
        own.join();
        other.join();
        own.room->release();
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  endEngine();
}

}  // namespace
}  // namespace qelv::wyl
