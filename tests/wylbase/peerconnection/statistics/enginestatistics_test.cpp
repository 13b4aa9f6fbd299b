/*
 * Checks that a stream leaves the statistics once its transceiver has stopped, both in what
 * readStatistics() yields and in the reports of the connection itself.
 */
#include "wyl/wylbase/peerconnection/statistics/enginestatistics.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "tests/support/event.h"
#include "tests/support/mediapair.h"
#include "wyl/global/globalmanager.h"
#include "wyl/stream/streamfactoryadatper.h"

namespace rtcimp {
namespace {

size_t streamsOf(const wyltest::Peer& peer) {
  size_t count = 0;
  // Relies on the callback running before readStatistics() returns, as count is a local that is
  // read right after.
  readStatistics(*peer.operator->(), [&](const EngineStatistics& statistics) { count = statistics.streams.size(); });
  return count;
}

/// Counts the streams that the connection itself remembers.
class Memory : public webrtc::StatsObserver {
 public:
  // Without a report the answer is SIZE_MAX, which cannot be mistaken for "no streams".
  size_t streams() { return told_.waited() ? streams_ : SIZE_MAX; }

 private:
  void OnComplete(const webrtc::StatsReports& reports) override {
    // Stored before the event is raised, so that the waiting thread reads a finished count.
    streams_ = std::ranges::count(reports, webrtc::StatsReport::kStatsReportTypeSsrc, &webrtc::StatsReport::type);
    told_.happened();
  }

  size_t streams_ = 0;
  wyltest::Event told_;
};

TEST(EngineStatisticsTest, NothingRemembersAStreamThatHasEnded) {
  {
    const auto factory = wyltest::withLoopback(StreamFactoryAdatper::Instance());
    wyltest::Peer anna(*factory), ben(*factory);
    const auto voice = factory->CreateAudioTrack("voice", factory->CreateAudioSource({}).get());
    anna->AddTrack(voice, {"stream"});
    ASSERT_TRUE(connect(anna, ben));
    EXPECT_EQ(streamsOf(anna), 1U);

    ASSERT_TRUE(anna->GetTransceivers().front()->StopStandard().ok());
    // Stopping takes full effect only with a new negotiation, hence the second connect().
    ASSERT_TRUE(connect(anna, ben));
    EXPECT_EQ(streamsOf(anna), 0U);
    const auto memory = rtc::make_ref_counted<Memory>();
    anna->GetStats(memory.get(), /*track=*/nullptr, webrtc::PeerConnectionInterface::kStatsOutputLevelStandard);
    EXPECT_EQ(memory->streams(), 0U);
  }
  GlobalManager::Destroy();
}

}  // namespace
}  // namespace rtcimp
