#include "wyl/stream/streamfactoryadatper.h"

#include <gmock/gmock.h>

#include "tests/support/loggedlines.h"
#include "tests/support/mediapair.h"
#include "wyl/global/globalmanager.h"

namespace {

using rtcimp::StreamFactoryAdatper;
using wyltest::GreyCamera;
using wyltest::Peer;

TEST(StreamFactoryTest, EveryEngineHasItsOwnHoweverItWasUsed) {
  for (int engine = 0; engine < 3; ++engine) {
    {
      const auto factory = wyltest::withLoopback(StreamFactoryAdatper::Instance());
      EXPECT_EQ(factory, StreamFactoryAdatper::Instance());
      const auto camera = rtc::make_ref_counted<GreyCamera>();
      Peer viewer(*factory), sender(*factory);
      viewer->AddTransceiver(cricket::MEDIA_TYPE_VIDEO);
      sender->AddTrack(factory->CreateVideoTrack("camera", camera.get()), {"stream"});
      ASSERT_TRUE(connect(viewer, sender));
      EXPECT_TRUE(viewer.sees(*camera));
    }
    rtcimp::GlobalManager::Destroy();
  }
}

TEST(StreamFactoryTest, TheLogHidesThePasswordsOfConnections) {
  const wyltest::LoggedLines log;
  {
    Peer peer(*wyltest::withLoopback(StreamFactoryAdatper::Instance()));
    peer->AddTransceiver(cricket::MEDIA_TYPE_AUDIO);
    const std::string offer = peer.describe(), attribute = "a=ice-pwd:";
    const size_t start = offer.find(attribute) + attribute.size();
    const std::string password = offer.substr(start, offer.find('\r', start) - start);

    ASSERT_THAT(password, testing::SizeIs(24));
    EXPECT_THAT(log.with(":***:"), testing::Not(testing::IsEmpty()));
    EXPECT_THAT(log.with(password), testing::IsEmpty());
  }
  rtcimp::GlobalManager::Destroy();
}

class HopefulPeer : public Peer {
 public:
  using Peer::Peer;
  wyltest::Event failed;

 private:
  void OnConnectionChange(webrtc::PeerConnectionInterface::PeerConnectionState state) override {
    if (state == webrtc::PeerConnectionInterface::PeerConnectionState::kFailed) failed.happened();
  }
};

TEST(StreamFactoryTest, AConnectionEndsQuietlyAfterAHandshakeThatFailed) {
  {
    const auto factory = wyltest::withLoopback(StreamFactoryAdatper::Instance());
    HopefulPeer caller(*factory);
    Peer callee(*factory);
    caller->AddTransceiver(cricket::MEDIA_TYPE_AUDIO);
    ASSERT_TRUE(callee.take(webrtc::SdpType::kOffer, caller.describe()));
    std::string answer = callee.describe();
    char& digit = answer[answer.find("a=fingerprint:sha-256 ") + 22];
    digit = digit == '0' ? '1' : '0';
    ASSERT_TRUE(caller.take(webrtc::SdpType::kAnswer, answer));
    EXPECT_TRUE(caller.failed.waited());
  }
  rtcimp::GlobalManager::Destroy();
}

TEST(StreamFactoryTest, TakesOneThatWasMadeElsewhere) {
  const auto factory = webrtc::CreateModularPeerConnectionFactory({});
  StreamFactoryAdatper::Register(factory);
  StreamFactoryAdatper::Register(nullptr);  // There is one.
  EXPECT_EQ(StreamFactoryAdatper::Instance(), factory);
  rtcimp::GlobalManager::Destroy();
}

}  // namespace
