#include "wyl/wylbase/peerconnection/session/streamresource.h"

#include <gmock/gmock.h>

#include "tests/support/mediapair.h"
#include "wyl/global/globalmanager.h"
#include "wyl/stream/streamfactoryadatper.h"
#include "wyl/wylbase/peerconnection/tracks/trackfactory.h"

namespace rtcimp {
namespace {

using qelv::wyl::StreamType;

class StreamResourceTest : public testing::Test {
 protected:
  ~StreamResourceTest() override { GlobalManager::Destroy(); }
};

TEST_F(StreamResourceTest, DescribesAStreamThatIsMissingAsAnEmptyOne) {
  StreamResource camera({}, StreamResource::Location::remote);
  GetMutableMediaStream(camera.mediaInfo, StreamType::main)->set_stream_name("large");
  EXPECT_EQ(GetMutableMediaStream(camera.mediaInfo, StreamType{3}), nullptr);
  const struct {
    StreamType stream;
    std::string name;
  } cases[] = {{StreamType::main, "large"}, {StreamType::assist1, ""}, {StreamType{5}, ""}};
  for (const auto& [type, name] : cases) {
    const room_pdu::MediaStream stream = camera.getMediaStream(type);
    EXPECT_EQ(stream.stream_name(), name);
    EXPECT_EQ(stream.sdp_version(), 3u);
  }
}

TEST_F(StreamResourceTest, SendsItsTracksAtTheFrameRateOfTheirSources) {
  const auto factory = StreamFactoryAdatper::Instance();
  wyltest::Peer peer(*factory);
  const auto source = rtc::make_ref_counted<wyltest::GreyCamera>();
  StreamResource camera({}, StreamResource::Location::local);
  camera.tracks[0] = CreateVideoTrackBySource("main", source.get());
  camera.tracks[0].maxFrameRate = 15;
  camera.tracks[2] = CreateVideoTrackBySource("small", source.get());

  EXPECT_TRUE(camera.AddTracksToPeerConnection(*peer.operator->(), "anna"));
  peer.describe();
  camera.LimitFrameRates();

  ASSERT_EQ(peer->GetSenders().size(), 2u);
  EXPECT_THAT(peer->GetSenders()[0]->stream_ids(), testing::ElementsAre("anna"));
  EXPECT_EQ(camera.tracks[0].sender->GetParameters().encodings.at(0).max_framerate, 15);
  EXPECT_EQ(camera.tracks[2].sender->GetParameters().encodings.at(0).max_framerate, absl::nullopt);

  camera.RemoveTracksFromPeerConnection(peer.operator->());
  EXPECT_FALSE(camera.isSent());
  for (const auto& sender : peer->GetSenders()) EXPECT_FALSE(sender->track());
}

}  // namespace
}  // namespace rtcimp
