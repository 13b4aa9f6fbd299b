#include "wyl/wylbase/peerconnection/mcustreamsession.h"

#include <gmock/gmock.h>

#include <memory>

#include "tests/service/net/httpsproxy.h"
#include "tests/service/standinservice.h"
#include "tests/support/arrivals.h"
#include "tests/support/clock.h"
#include "wyl/global/globalmanager.h"
#include "wyl/resultcode.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylbase/peerconnection/probeoffer.h"
#include "wyl/wylbase/socket/proxysetting.h"

namespace rtcimp {
namespace {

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
  hears(StreamState::disconnected);
  service_.media().staySilent(false);
  hears(StreamState::connected);
}

TEST_F(McuStreamSessionTest, SaysWhenThereIsNoWay) {
  service_.media().disappear();
  onSdkThread([this] {
    invite();
    session_->initlize(this, false);
  });
  hears(StreamState::connecting);
  wyltest::Clock::skip(20'000);
  hears(StreamState::failed);
  EXPECT_EQ(onSdkThread([this] { return session_->uninitlize(); }), WYL_Success);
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
