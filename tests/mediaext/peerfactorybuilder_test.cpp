#include "wyl/mediaext/peerfactorybuilder.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <barrier>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "tests/support/silentfactory.h"
#include "wyl/wylcommon/values/codecfacts.h"

namespace {

using wyltest::GreyCamera;
using wyltest::Peer;

class PeerFactoryTest : public testing::Test {
 protected:
  rtcimp::ThreadManagerImp threads_;
  const rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> factory_ = wyltest::silentFactory(threads_);
};

/// "opus:111 ..." of one media section.
std::string codecsOf(const std::string& offer, const std::string& medium) {
  std::string codecs;
  const size_t section = offer.find("m=" + medium);
  const std::string attribute = "a=rtpmap:";
  for (size_t at = offer.find(attribute, section); at < offer.find("\nm=", section);
       at = offer.find(attribute, at + 1)) {
    const std::string map = offer.substr(at + attribute.size(), offer.find('/', at) - at - attribute.size());
    const size_t blank = map.find(' ');
    codecs += map.substr(blank + 1) + ":" + map.substr(0, blank) + " ";
  }
  return codecs;
}

TEST_F(PeerFactoryTest, OffersEachCodecOnce) {
  Peer peer(*factory_);
  peer->AddTransceiver(cricket::MEDIA_TYPE_AUDIO);
  peer->AddTransceiver(cricket::MEDIA_TYPE_VIDEO);

  const std::string offer = peer.describe();

  EXPECT_THAT(codecsOf(offer, "audio"),
              testing::StartsWith("opus:111 red:63 ISAC:103 ISAC:104 G722:9 ILBC:102 PCMU:0"));
  EXPECT_EQ(codecsOf(offer, "video"),
            "VP8:96 rtx:97 VP9:98 rtx:99 H264:100 rtx:101 H265:127 rtx:124 red:123 rtx:122 ulpfec:125 ");
  EXPECT_THAT(offer,
              testing::HasSubstr("a=fmtp:100 level-asymmetry-allowed=1;packetization-mode=1;profile-level-id=42e01f"));
}

TEST_F(PeerFactoryTest, SendsVideoInEveryCodec) {
  for (const qelv::wyl::VideoCodec codec : rtcimp::kVideoCodecs) {
    const std::string preferred = rtcimp::factsOf(codec).name;
    SCOPED_TRACE(preferred);
    Peer viewer(*factory_), sender(*factory_);
    auto codecs = factory_->GetRtpReceiverCapabilities(cricket::MEDIA_TYPE_VIDEO).codecs;
    std::stable_partition(codecs.begin(), codecs.end(), [&](const auto& codec) { return codec.name == preferred; });
    const auto transceiver = viewer->AddTransceiver(cricket::MEDIA_TYPE_VIDEO).MoveValue();
    ASSERT_TRUE(transceiver->SetCodecPreferences(codecs).ok());
    const auto camera = rtc::make_ref_counted<GreyCamera>();
    sender->AddTrack(factory_->CreateVideoTrack("camera", camera.get()), {"stream"});

    ASSERT_TRUE(connect(viewer, sender));

    EXPECT_TRUE(viewer.sees(*camera));
    EXPECT_EQ(sender->GetSenders().front()->GetParameters().codecs.front().name, preferred);
  }
}

TEST_F(PeerFactoryTest, WhoAsksForAKeyFrameNeedsNoNewPicture) {
  Peer viewer(*factory_), sender(*factory_);
  const auto camera = rtc::make_ref_counted<GreyCamera>();
  const auto receiver = viewer->AddTransceiver(cricket::MEDIA_TYPE_VIDEO).value()->receiver();
  sender->AddTrack(factory_->CreateVideoTrack("camera", camera.get()), {"stream"});
  ASSERT_TRUE(connect(viewer, sender) && viewer.sees(*camera));
  while (viewer.seesMore(webrtc::TimeDelta::Millis(350))) continue;  // Encoders make no two key frames within 300 ms.

  static_cast<webrtc::VideoTrackInterface&>(*receiver->track()).GetSource()->GenerateKeyFrame();

  EXPECT_TRUE(viewer.seesMore(webrtc::TimeDelta::Seconds(5)));
}

#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)  // They have a heap of their own.
long residentMegabytes() {
  long size = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> size >> resident;
  return resident * getpagesize() >> 20;
}

void useLargePicture() { webrtc::I420Buffer::SetBlack(webrtc::I420Buffer::Create(4000, 3000).get()); }

TEST_F(PeerFactoryTest, ThreadsKeepNoMemoryThatTheyHaveGivenBack) {
  constexpr int kThreads = 20;
  useLargePicture();
  const long before = residentMegabytes();
  std::barrier begin(kThreads), end(kThreads + 1), isMeasured(kThreads + 1);
  std::vector<std::jthread> threads;
  for (int i = 0; i < kThreads; ++i) {
    threads.emplace_back([&] {
      begin.arrive_and_wait();
      useLargePicture();
      end.arrive_and_wait();
      isMeasured.arrive_and_wait();
    });
  }
  end.arrive_and_wait();
  EXPECT_LT(residentMegabytes(), before + 20);
  isMeasured.arrive_and_wait();
}
#endif

}  // namespace
