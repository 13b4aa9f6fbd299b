#include "wyl/wylbase/peerconnection/streamresourcemanager.h"

#include <gmock/gmock.h>

#include "wyl/global/globalmanager.h"
#include "wyl/wylbase/peerconnection/streamfactory.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Location = StreamResource::Location;

std::vector<std::string> devices(const std::vector<MediaId>& ids) {
  std::vector<std::string> devices;
  for (const MediaId& id : ids) devices.push_back(id.deviceId);
  return devices;
}

/// Shuts the media engine down when the fixture's tracks are gone.
class MediaTest : public testing::Test {
 protected:
  ~MediaTest() override { GlobalManager::Destroy(); }
};

class StreamResourceManagerTest : public MediaTest {
 protected:
  std::shared_ptr<StreamResource> add(const MediaId& id, Location location) {
    const auto resource = std::make_shared<StreamResource>(id, location);
    room_pdu::MediaStream& stream = *resource->mediaInfo.mutable_stream();
    stream.set_stream_name(id.deviceId + "-stream");
    stream.set_type(id.type == MediaType::audio ? room_pdu::audio : room_pdu::video);
    media_.AddStreamResource(resource);
    return resource;
  }
  std::shared_ptr<StreamResource> addPublished(const MediaId& id, Location location) {
    const auto resource = add(id, location);
    location == Location::local ? resource->setPubed() : resource->setRemotePublished(true);
    return resource;
  }

  const MediaId myCamera_{.userId = "anna", .deviceId = "cam", .type = MediaType::video};
  const MediaId camera_{.userId = "ben", .deviceId = "cam2", .type = MediaType::video};
  const MediaId microphone_{.userId = "ben", .deviceId = "mic2", .type = MediaType::audio};
  StreamResourceManager media_;
};

TEST_F(StreamResourceManagerTest, KeepsARemoteMediaWhileItIsPublishedOrSubscribed) {
  const auto resource = addPublished(camera_, Location::remote);
  resource->setSubed();

  media_.UnsubStreamResource(camera_);
  EXPECT_TRUE(media_.IsPubed(camera_));
  EXPECT_FALSE(media_.IsSubed(camera_));

  resource->setSubed();
  media_.UnpubStreamResource(camera_);
  EXPECT_FALSE(media_.IsPubed(camera_));
  EXPECT_TRUE(media_.IsSubed(camera_));

  media_.UnsubStreamResource(camera_);
  EXPECT_FALSE(media_.GetStreamResource(camera_));
}

TEST_F(StreamResourceManagerTest, ForgetsAPublishedMediaWithItsSsrcButKeepsAPreview) {
  add(myCamera_, Location::local)->setPreview();
  media_.UnpubStreamResource(myCamera_);
  EXPECT_TRUE(media_.IsPreview(myCamera_));

  addPublished(myCamera_, Location::local)->setUnpublishing(true);
  media_.AddSsrc(1234, myCamera_);
  EXPECT_EQ(media_.GetSsrcByMediaId(myCamera_), 1234u);
  EXPECT_TRUE(media_.IsUnpublishing(myCamera_));
  media_.UnpubStreamResource(myCamera_);
  EXPECT_FALSE(media_.GetStreamResource(myCamera_));
  EXPECT_FALSE(media_.GetMediaIdBySsrc(1234));
}

TEST_F(StreamResourceManagerTest, FindsAMediaUnderAnotherIdOnceItWasMoved) {
  const auto resource = add(myCamera_, Location::local);
  const MediaId other{.userId = "anna", .deviceId = "other"};
  media_.UpdateStreamResource(myCamera_, other);
  EXPECT_EQ(media_.GetStreamResource(other), resource);
  EXPECT_FALSE(media_.GetStreamResource(myCamera_));
  EXPECT_EQ(media_.GetStreamResourceByStreamName("cam-stream"), resource);
}

TEST_F(StreamResourceManagerTest, RemovesOnlyTheAudioOfAUser) {
  addPublished(camera_, Location::remote);
  addPublished(microphone_, Location::remote);
  media_.AddSsrc(1, camera_);
  media_.AddSsrc(2, microphone_);
  EXPECT_EQ(media_.GetByUserId("ben").deviceId, "mic2");

  media_.RemoveStreamResourceByUid("ben");

  EXPECT_EQ(media_.GetByUserId("ben").deviceId, "");
  EXPECT_TRUE(media_.GetStreamResource(camera_));
  EXPECT_TRUE(media_.GetMediaIdBySsrc(1));
  EXPECT_FALSE(media_.GetMediaIdBySsrc(2));
}

TEST_F(StreamResourceManagerTest, ListsMediaByKindAndWhatWaitsForItsRecovery) {
  addPublished(myCamera_, Location::local);
  addPublished(camera_, Location::remote)->setSubed();
  addPublished(microphone_, Location::remote);
  media_.SaveRecoverStreamResources();
  media_.RemoveStreamResource(camera_);

  EXPECT_THAT(devices(media_.GetLocalPublishResourcesIds(MediaType::video)), ElementsAre("cam"));
  EXPECT_THAT(media_.GetLocalPublishResourcesIds(MediaType::audio), IsEmpty());
  EXPECT_THAT(devices(media_.GetRemoteSubedResourcesIds()), ElementsAre("cam2"));
  EXPECT_THAT(media_.GetRemoteSubedResourcesIds(MediaType::audio), IsEmpty());
  EXPECT_THAT(devices(media_.GetRemoteResourcesIds(MediaType::audio)), ElementsAre("mic2", "mic2"));
  EXPECT_EQ(media_.GetLocalPubedResources().size(), 1u);
}

TEST_F(StreamResourceManagerTest, LetsGoOfACameraThatIsUnpublishedDuringARecovery) {
  const std::weak_ptr<StreamResource> camera = addPublished(myCamera_, Location::local);
  media_.SaveRecoverStreamResources();

  media_.UnpubStreamResource(myCamera_);

  EXPECT_TRUE(camera.expired());
  EXPECT_THAT(media_.GetLocalPublishResourcesIds(MediaType::video), IsEmpty());
}

TEST_F(StreamResourceManagerTest, GivesUpWhatHasNotComeBack) {
  const MediaId gone{.userId = "cleo", .deviceId = "cam3", .type = MediaType::video};
  addPublished(myCamera_, Location::local);
  for (const MediaId& id : {camera_, microphone_, gone}) addPublished(id, Location::remote);
  media_.SaveRecoverStreamResources();
  media_.RemoveRecoverStreamResource(microphone_);
  media_.ClearRecoverStreamResource("cleo");
  EXPECT_TRUE(media_.GetRecoverStreamResource(camera_));

  const auto ids = media_.GetRecoverResourceIds();
  ASSERT_EQ(ids.size(), 1u);
  EXPECT_THAT(devices(ids.at(MediaType::video)), ElementsAre("cam2"));
  EXPECT_FALSE(media_.HasRecoverStreamResource());
}

TEST_F(StreamResourceManagerTest, MutesWhatIsHeardOfAUserAndRemembersIt) {
  EXPECT_FALSE(media_.SetUserAudioMute("ben", true));
  EXPECT_TRUE(media_.IsUserAudioMute("ben"));

  const auto microphone = addPublished(microphone_, Location::remote);
  const auto camera = addPublished(camera_, Location::remote);
  microphone->tracks[0] = CreateAudioTrack("mic2-stream");
  camera->tracks[0] = CreateAudioTrack("cam2-stream");
  EXPECT_TRUE(media_.SetUserAudioMute("ben", true));
  EXPECT_FALSE(microphone->getFirstTrack()->enabled());
  EXPECT_TRUE(camera->getFirstTrack()->enabled());

  EXPECT_TRUE(media_.SetUserAudioMute("ben", false));
  EXPECT_TRUE(microphone->getFirstTrack()->enabled());
  EXPECT_FALSE(media_.IsUserAudioMute("ben"));
}

}  // namespace
}  // namespace rtcimp
