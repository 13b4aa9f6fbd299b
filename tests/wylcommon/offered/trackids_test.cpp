#include "wyl/wylcommon/offered/trackids.h"

#include <gmock/gmock.h>

namespace {

TEST(TrackIdsTest, ReadsTheModulesOfAParticipant) {
  const rtcimp::TrackIds ids = rtcimp::pareseTrackid(
      "a=audio\r\n"
      "a=ssrc:1000 cname:c\r\n"
      "a=ssrc:1000 label:microphone\r\n"
      "a=t3:main tag=video;msid=not a video module\r\n"
      "\r\n"
      "a=video\r\n"
      "a=t3:main tag=video;msid=camera\r\n"
      "a=t3:assista tag=audio;msid=sound\r\n"
      "a=t3:assistb tag=video;msid=small\r\n"
      "a=t3:assistc tag=video\r\n"
      "a=ssrc:1001 label:not an audio module\r\n"
      "a");

  EXPECT_EQ(ids.audio, "microphone");
  EXPECT_EQ(ids.main, "camera");
  EXPECT_EQ(ids.assistA, "");
  EXPECT_EQ(ids.assistB, "small");
  EXPECT_EQ(ids.assistC, "");
}

}  // namespace
