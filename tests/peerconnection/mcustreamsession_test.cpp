#include "wyl/wylbase/peerconnection/mcustreamsession.h"

#include <gmock/gmock.h>

#include <memory>

#include "tests/service/net/httpsproxy.h"
#include "tests/service/net/port.h"
#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/clock.h"
#include "tests/support/event.h"
#include "wyl/global/globalmanager.h"
#include "wyl/resultcode.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylbase/peerconnection/probeoffer.h"
#include "wyl/wylbase/socket/proxysetting.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;

constexpr int kNode = 7;

template <typename Call>
auto onSdkThread(Call call) {
  return ThreadManagerImp::Instance()->getSdkThread()->BlockingCall(call);
}

/// A session on its thread, and a media server that is real.
class McuStreamSessionTest : public testing::Test, protected ConnectionSink {
 protected:
  McuStreamSessionTest() {
    onSdkThread([this] {
      EXPECT_NE(CreateProbeOfferSdp(), "");
      session_ = std::make_unique<McuStreamSession>();
    });
  }
  ~McuStreamSessionTest() override {
    onSdkThread([this] { session_.reset(); });
    GlobalManager::Destroy();
  }

  /// What a join reply tells, and the candidates that follow it.
  void invite(StreamSession::Params params = {}) {
    const wyltest::MediaServer::Invitation invitation = service_.media().admit(kNode);
    params.userId = "anna";
    params.nodeId = kNode;
    params.setup = invitation.setup;
    params.iceUfrag = invitation.iceUfrag;
    params.icePwd = invitation.icePassword;
    params.finger_print = invitation.fingerprint;
    session_->setParams(params);
    for (const std::string& candidate : invitation.candidates) {
      EXPECT_EQ(session_->setRemoteICECandidate("audio", 0, candidate), WYL_Success);
    }
  }

  void hears(StreamState state) {
    states_.next([state](StreamState heard) { return heard == state; }, "state " + std::to_string(int(state)));
  }

  std::vector<StreamState> heard() const {
    return states_.all([](StreamState) { return true; });
  }

  /// What the engine does every second happens every second.
  static void passTime(int seconds) {
    for (; seconds > 0; --seconds) wyltest::Clock::skip(1000);
  }

  wyltest::StandInService service_;
  std::unique_ptr<McuStreamSession> session_;

 private:
  void onStateChange(const std::string& userId, StreamState state) override {
    EXPECT_EQ(userId, "anna");
    states_.add(state);
  }

  wyltest::Arrivals<StreamState> states_;
};

TEST_F(McuStreamSessionTest, ConnectsWithTheKeysOfTheJoinReply) {
  onSdkThread([this] {
    invite();  // The candidates come too early.
    EXPECT_EQ(session_->getState(), StreamState::none);
    EXPECT_EQ(session_->initlize(this, false), WYL_Success);
    EXPECT_EQ(session_->initlize(this, false), WYL_Error_Already_Initialized);
    EXPECT_EQ(session_->sendPdu(2005, 0, kNode, 0, "body"), WYL_Error_Network_Failure);
  });
  hears(StreamState::connecting);
  hears(StreamState::connected);
  EXPECT_EQ(service_.media().nextConnected(), kNode);
}

TEST_F(McuStreamSessionTest, RefusesAServerWithoutFingerprint) {
  onSdkThread([this] {
    session_->setParams({.userId = "anna", .iceUfrag = "abcd", .icePwd = "0123456789abcdef01234567"});
    EXPECT_EQ(session_->initlize(this, false), WYL_Failture);
    invite();
    EXPECT_EQ(session_->initlize(this, false), WYL_Success);  // A failure leaves nothing behind.
  });
  hears(StreamState::connected);
}

TEST_F(McuStreamSessionTest, FindsItsWayAgainAfterALoss) {
  onSdkThread([this] {
    invite();
    session_->initlize(this, false);
  });
  hears(StreamState::connected);

  service_.media().staySilent(true);
  passTime(10);
  hears(StreamState::disconnected);
  passTime(60);  // The engine has given up more than once.
  service_.media().staySilent(false);
  passTime(20);
  hears(StreamState::connected);
}

TEST_F(McuStreamSessionTest, SaysOnceThatThereIsNoWayAndGoesOnLooking) {
  service_.media().disappear();
  onSdkThread([this] {
    invite();
    session_->initlize(this, false);
  });
  hears(StreamState::connecting);
  passTime(60);
  hears(StreamState::disconnected);
  EXPECT_THAT(heard(), ElementsAre(StreamState::connecting, StreamState::disconnected));
  service_.media().comeBack();
  passTime(20);
  hears(StreamState::connected);
}

TEST_F(McuStreamSessionTest, AsksTheHelpersThatItCanUse) {
  wyltest::EventLoop loop;
  const wyltest::UdpPort helper(0);
  wyltest::Event asked;
  loop.watch(helper.socket(), [&] { asked.happened(); });
  loop.start();
  onSdkThread([&] {
    invite({.iceServers = {{"turn:192.0.2.1:3478", "without a password", ""},
                           {"http://192.0.2.1", "", ""},
                           {"", "", ""},
                           {"stun:127.0.0.1:" + std::to_string(helper.number()), "", ""}}});
    EXPECT_EQ(session_->initlize(this, false), WYL_Success);
  });
  hears(StreamState::connected);
  EXPECT_TRUE(asked.waited());
  loop.stop();
}

TEST_F(McuStreamSessionTest, GoesThroughAProxyThatLetsNoUdpThrough) {
  wyltest::EventLoop loop;
  wyltest::HttpsProxy proxy(loop);
  loop.start();
  rtcbase::SetProxy(rtc::PROXY_HTTPS, "127.0.0.1", proxy.port(), "", "");
  onSdkThread([this] {
    session_->setRemoteICEaddr("127.0.0.1", /*udpBlocked=*/true);
    invite();
    session_->initlize(this, false);
  });
  hears(StreamState::connected);
  EXPECT_THAT(proxy.targets(), testing::Not(testing::IsEmpty()));
  onSdkThread([this] { session_->uninitlize(); });
  rtcbase::SetProxy(rtc::PROXY_NONE, "", 0, "", "");
  loop.stop();
}

}  // namespace
}  // namespace rtcimp
