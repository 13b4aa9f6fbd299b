#include "wyl/stream/peerfactory.h"

#include <gtest/gtest.h>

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

TEST(StreamFactoryTest, TakesOneThatWasMadeElsewhere) {
  const auto factory = webrtc::CreateModularPeerConnectionFactory({});
  StreamFactoryAdatper::Register(factory);
  StreamFactoryAdatper::Register(nullptr);  // There is one.
  EXPECT_EQ(StreamFactoryAdatper::Instance(), factory);
  rtcimp::GlobalManager::Destroy();
}

}  // namespace
