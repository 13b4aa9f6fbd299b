#include "wyl/wylbase/peerconnection/streamresource.h"

#include <gmock/gmock.h>

#include "tests/support/mediapair.h"
#include "wyl/global/globalmanager.h"
#include "wyl/stream/peerfactory.h"
#include "wyl/wylbase/peerconnection/streamfactory.h"

namespace rtcimp {
namespace {

using qelv::wyl::StreamType;

class StreamResourceTest : public testing::Test {
 protected:
  ~StreamResourceTest() override { GlobalManager::Destroy(); }

  static rtc::scoped_refptr<webrtc::MediaStreamTrackInterface> track(const std::string& label) {
    return CreateAudioTrack(label).track;
  }
};

TEST_F(StreamResourceTest, PutsAReceivedTrackWhereItsNameBelongs) {
  StreamResource camera({.userId = "ben", .deviceId = "cam"}, StreamResource::Location::remote);
  camera.mediaInfo.mutable_stream()->set_stream_name("large");
  camera.mediaInfo.mutable_stream_assist2()->set_stream_name("small");

  camera.SetTrack(nullptr);
  EXPECT_FALSE(camera.hasTracks());
  camera.SetTrack(track("small"));
  EXPECT_EQ(camera.getFirstTrackIndex(), StreamType::assist2);
  camera.SetTrack(track("unknown"));
  EXPECT_EQ(camera.getFirstTrack()->id(), "unknown");
  EXPECT_EQ(camera.getStreamIndexByName("small"), StreamType::assist2);
  EXPECT_EQ(camera.getStreamIndexByName(""), StreamType::main);
}

TEST_F(StreamResourceTest, DescribesAStreamThatIsMissingAsAnEmptyOne) {
  StreamResource camera({}, StreamResource::Location::remote);
  camera.mediaInfo.mutable_stream()->set_stream_name("large");
  for (const room_pdu::MediaStream& stream :
       {camera.getMediaStream(StreamType::main), camera.getMediaStreamByName("large")}) {
    EXPECT_EQ(stream.stream_name(), "large");
    EXPECT_EQ(stream.sdp_version(), 3u);
  }
  for (const room_pdu::MediaStream& stream :
       {camera.getMediaStream(StreamType::assist1), camera.getMediaStream(StreamType{5}),
        camera.getMediaStreamByName("small")}) {
    EXPECT_EQ(stream.stream_name(), "");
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

  camera.AddTracksToPeerConnection(peer.operator->(), "anna");
  peer.describe();
  camera.LimitFrameRates();

  ASSERT_EQ(peer->GetSenders().size(), 2u);
  EXPECT_THAT(peer->GetSenders()[0]->stream_ids(), testing::ElementsAre("anna"));
  EXPECT_EQ(camera.tracks[0].sender->GetParameters().encodings.at(0).max_framerate, 15);
  EXPECT_EQ(camera.tracks[2].sender->GetParameters().encodings.at(0).max_framerate, absl::nullopt);

  camera.RemoveTracksFromPeerConnection(peer.operator->());
  for (const auto& sender : peer->GetSenders()) EXPECT_FALSE(sender->track());
}

}  // namespace
}  // namespace rtcimp
