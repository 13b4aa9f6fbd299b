#include "wyl/wylbase/peerconnection/description/sdp.h"

#include <gmock/gmock.h>

#include <memory>
#include <string>
#include <vector>

#include "pc/media_session.h"
#include "pc/session_description.h"
#include "wyl/wylcommon/values/codecfacts.h"

namespace {

using qelv::wyl::VideoCodec;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using Description = std::unique_ptr<webrtc::SessionDescriptionInterface>;

constexpr char kOffer[] =
    "v=0\r\n"
    "o=- 1 2 IN IP4 127.0.0.1\r\n"
    "s=-\r\n"
    "t=0 0\r\n"
    "m=audio 9 UDP/TLS/RTP/SAVPF 103 111\r\n"
    "a=mid:audio\r\n"
    "a=candidate:1 1 udp 2122260223 192.0.2.1 50000 typ host\r\n"
    "a=candidate:2 1 udp 2122260222 192.0.2.2 50000 typ host\r\n"
    "a=extmap:4 urn:ietf:params:rtp-hdrext:sdes:mid\r\n"
    "a=recvonly\r\n"
    "a=rtpmap:103 ISAC/16000\r\n"
    "a=rtpmap:111 opus/48000/2\r\n"
    "m=video 9 UDP/TLS/RTP/SAVPF 96 97 102 100 35 127\r\n"
    "a=mid:video\r\n"
    "a=extmap:2 http://www.webrtc.org/experiments/rtp-hdrext/abs-send-time\r\n"
    "a=extmap:13 urn:3gpp:video-orientation\r\n"
    "a=extmap:8 http://www.webrtc.org/experiments/rtp-hdrext/color-space\r\n"
    "a=recvonly\r\n"
    "a=rtpmap:96 VP8/90000\r\n"
    "a=rtpmap:97 rtx/90000\r\n"
    "a=fmtp:97 apt=96\r\n"
    "a=rtpmap:102 H264/90000\r\n"
    "a=fmtp:102 profile-level-id=42e01f\r\n"
    "a=rtpmap:100 H264/90000\r\n"
    "a=fmtp:100 profile-level-id=640c1f\r\n"
    "a=rtpmap:35 flexfec-03/90000\r\n"
    "a=rtpmap:127 ulpfec/90000\r\n"
    "a=ssrc-group:FID 1000 1001\r\n"
    "a=ssrc:1000 cname:c\r\n"
    "a=ssrc:1000 msid:alice camera\r\n"
    "a=ssrc:1001 cname:c\r\n"
    "a=ssrc:1001 msid:alice camera\r\n";

Description offer() { return webrtc::CreateSessionDescription(webrtc::SdpType::kOffer, kOffer); }

/// "VP8 H264 ..."
template <typename Codec>
std::string namesOf(const std::vector<Codec>& codecs) {
  std::string names;
  for (const Codec& codec : codecs) names += codec.name + " ";
  return names;
}

TEST(SdpTest, TheTemplateHoldsWhatTheMediaServerSupports) {
  const auto [saved, videoCodecs] = rtcimp::makeAnswerTemplate(kOffer);
  EXPECT_EQ(videoCodecs, " vp8:96,h264:102,h264:100,rsfec:35,");
  EXPECT_THAT(saved, AllOf(HasSubstr("m=video 9 UDP/TLS/RTP/SAVPF 96 102 100 35\r\n"), HasSubstr("a=sendrecv"),
                           Not(HasSubstr("recvonly")), Not(HasSubstr("ulpfec")), Not(HasSubstr("rtx"))));
  EXPECT_THAT(saved, AllOf(HasSubstr("a=extmap:3 http://www.webrtc.org/experiments/rtp-hdrext/abs-send-time"),
                           HasSubstr("a=extmap:4 urn:3gpp:video-orientation"), Not(HasSubstr("color-space")),
                           Not(HasSubstr("sdes:mid"))));
  EXPECT_THAT(rtcimp::removeUnsupportedVideoCodecs(saved), HasSubstr("m=video 9 UDP/TLS/RTP/SAVPF 96 102 100\r\n"));
}

TEST(SdpTest, KnowsThePayloadTypesOfItsOffers) {
  rtcimp::makeAnswerTemplate(kOffer);

  EXPECT_EQ(rtcimp::getPayloadType(VideoCodec::vp8), 96);
  EXPECT_EQ(rtcimp::getPayloadType(VideoCodec::h264), 100);  // The lowest.
  EXPECT_EQ(rtcimp::getVideoCodecByPayload(102), VideoCodec::h264);
  EXPECT_EQ(rtcimp::getVideoCodecByPayload(107), VideoCodec::h264);  // Though no offer says so.
  EXPECT_EQ(rtcimp::getVideoCodecByPayload(127), VideoCodec::vp8);
}

TEST(SdpTest, GivesH265ThePayloadTypeThatAllClientsKnow) {
  const std::string lines = "a=rtpmap:127 H265/90000\r\na=rtpmap:124 rtx/90000\r\na=fmtp:124 apt=127\r\n";
  const std::string start = "v=0\r\no=- 1 2 IN IP4 127.0.0.1\r\ns=-\r\nt=0 0\r\n";
  const auto numbered = [&](const std::string& types, const std::string& others) {
    const auto description = webrtc::CreateSessionDescription(
        webrtc::SdpType::kOffer, start + "m=video 9 UDP/TLS/RTP/SAVPF " + types + "\r\n" + lines + others);
    rtcimp::setPayloadTypeOfH265(*description);
    std::string text;
    description->ToString(&text);
    return text;
  };
  EXPECT_THAT(numbered("127 124", ""), AllOf(HasSubstr("rtpmap:119 H265"), HasSubstr("a=fmtp:124 apt=119")));
  EXPECT_THAT(numbered("127 124 119", "a=rtpmap:119 VP8/90000\r\n"), HasSubstr("rtpmap:127 H265"));
}

TEST(SdpTest, RemovesCandidates) {
  const std::string sdp = rtcimp::disableCandidate(kOffer);

  EXPECT_THAT(sdp, AllOf(HasSubstr("a=mid:audio\r\na=extmap:4 "), Not(HasSubstr("candidate"))));
}

TEST(SdpTest, PutsThePreferredCodecFirst) {
  const Description description = offer();
  const auto* const video = cricket::GetFirstVideoContentDescription(description->description());
  const auto* const audio = cricket::GetFirstAudioContentDescription(description->description());

  rtcimp::preferredVideoCodec(*description, "h264", {.start = 600, .max = 1200});
  EXPECT_EQ(namesOf(video->codecs()), "H264 rtx VP8 H264 flexfec-03 ulpfec ");
  EXPECT_THAT(video->codecs()[0].params, testing::IsSupersetOf({testing::Pair("x-google-start-bitrate", "600"),
                                                                testing::Pair("x-google-max-bitrate", "1200")}));
  EXPECT_EQ(video->codecs()[0].params.count("x-google-min-bitrate"), 0);

  rtcimp::preferredVideoCodec(*description, "h265");
  EXPECT_EQ(video->codecs()[0].name, "H264");

  rtcimp::preferredAudioCodec(*description, "opus");
  EXPECT_EQ(namesOf(audio->codecs()), "opus ISAC ");
  EXPECT_EQ(audio->codecs()[0].params.at("stereo"), "1");
}

TEST(SdpTest, AddsSimulcastLayersOnce) {
  const Description description = offer();
  for (int times = 0; times < 2; ++times) rtcimp::setVideoSimulcastLayers(*description, "camera", 3);

  const auto& stream = cricket::GetFirstVideoContentDescription(description->description())->streams()[0];
  EXPECT_THAT(stream.ssrcs, ElementsAre(1000, 1001, 3000, 3001, 5000, 5001));
  EXPECT_THAT(stream.ssrc_groups,
              ElementsAre(cricket::SsrcGroup("FID", {1000, 1001}), cricket::SsrcGroup("SIM", {1000, 3000, 5000}),
                          cricket::SsrcGroup("FID", {3000, 3001}), cricket::SsrcGroup("FID", {5000, 5001})));
}

TEST(SdpTest, LargerPicturesHaveMoreLayers) {
  EXPECT_EQ(rtcimp::getSimulcastLayerCount(320, 240), 1);
  EXPECT_EQ(rtcimp::getSimulcastLayerCount(640, 360), 2);
  EXPECT_EQ(rtcimp::getSimulcastLayerCount(960, 540), 3);
}

TEST(SdpTest, LargerPicturesBeginWithMoreBits) {
  const struct {
    int width, height;
    uint32_t start, max;
  } cases[] = {{320, 240, 362, 724}, {640, 480, 646, 1292}, {1280, 720, 1030, 2060}, {1920, 1080, 1786, 3572}};
  for (const auto& c : cases) {
    const rtcimp::VideoBitRates rates = rtcimp::calcInitVideoKbps(c.width, c.height);
    EXPECT_EQ(rates.start, c.start) << c.width;
    EXPECT_EQ(rates.max, c.max) << c.width;
    EXPECT_EQ(rates.min, c.start) << c.width;
  }
}

}  // namespace
