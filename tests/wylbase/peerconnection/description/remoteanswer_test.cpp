#include "wyl/wylbase/peerconnection/description/remoteanswer.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "api/peer_connection_interface.h"
#include "pc/session_description.h"
#include "rtc_base/rtc_certificate_generator.h"
#include "rtc_base/ssl_fingerprint.h"
#include "tests/support/event.h"
#include "tests/support/loggedlines.h"
#include "tests/support/silentfactory.h"
#include "wyl/wylbase/peerconnection/description/descriptionobserver.h"
#include "wyl/wylbase/peerconnection/description/sdp.h"
#include "wyl/wylbase/peerconnection/description/streamlines.h"

namespace {

using cricket::MEDIA_TYPE_AUDIO;
using cricket::MEDIA_TYPE_VIDEO;
using testing::AllOf;
using testing::HasSubstr;
using webrtc::PeerConnectionInterface;
using webrtc::SdpType;
using wyltest::GreyCamera;
using Description = std::unique_ptr<webrtc::SessionDescriptionInterface>;

constexpr char kUfrag[] = "room";
constexpr char kPassword[] = "0123456789abcdef01234567";

std::string textOf(const webrtc::SessionDescriptionInterface& description) {
  std::string text;
  description.ToString(&text);
  return text;
}

/// Lines of one source with all that it needs.
std::string source(const std::string& ssrc, const std::string& track) {
  return "a=ssrc:" + ssrc + " cname:c\r\na=ssrc:" + ssrc + " msid:s " + track + "\r\n";
}

class Connection : public webrtc::PeerConnectionObserver, private rtc::VideoSinkInterface<webrtc::VideoFrame> {
 public:
  Connection(webrtc::PeerConnectionFactoryInterface& factory, rtc::scoped_refptr<rtc::RTCCertificate> certificate) {
    PeerConnectionInterface::RTCConfiguration configuration;
    configuration.sdp_semantics = webrtc::SdpSemantics::kPlanB_DEPRECATED;
    if (certificate) configuration.certificates.push_back(std::move(certificate));
    connection_ =
        factory.CreatePeerConnectionOrError(configuration, webrtc::PeerConnectionDependencies(this)).MoveValue();
  }
  ~Connection() override { connection_->Close(); }

  PeerConnectionInterface* operator->() const { return connection_.get(); }

  Description create(SdpType type) {
    const auto observer = rtcimp::StreamOptCreateSessionDescriptionObserver::Create();
    PeerConnectionInterface::RTCOfferAnswerOptions options;
    options.offer_to_receive_audio = options.offer_to_receive_video = 1;
    if (type == SdpType::kOffer) {
      connection_->CreateOffer(observer.get(), options);
    } else {
      connection_->CreateAnswer(observer.get(), options);
    }
    return observer->GetDescription();
  }

  /// "" or what the media engine has against it.
  std::string set(Description description, bool isLocal) {
    const auto observer = rtcimp::StreamOptSetSessionDescriptionObserver::Create();
    if (isLocal) {
      connection_->SetLocalDescription(observer.get(), description.release());
    } else {
      connection_->SetRemoteDescription(observer.get(), description.release());
    }
    return observer->CheckSetDescSuccess() ? "" : observer->GetError();
  }

  std::string gatheredDescription() { return gathered_.waited() ? textOf(*connection_->local_description()) : ""; }

  bool sees(GreyCamera& camera) {
    pictureArrived_.Reset();
    for (int pictures = 0; pictures < 300; ++pictures) {
      camera.takePicture();
      if (pictureArrived_.Wait(webrtc::TimeDelta::Millis(33))) return true;
    }
    return false;
  }

 private:
  void OnAddStream(rtc::scoped_refptr<webrtc::MediaStreamInterface> stream) override {
    for (const auto& track : stream->GetVideoTracks()) track->AddOrUpdateSink(this, {});
  }
  void OnFrame(const webrtc::VideoFrame&) override { pictureArrived_.Set(); }
  void OnIceGatheringChange(PeerConnectionInterface::IceGatheringState state) override {
    if (state == PeerConnectionInterface::kIceGatheringComplete) gathered_.happened();
  }
  void OnSignalingChange(PeerConnectionInterface::SignalingState) override {}
  void OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface>) override {}
  void OnIceCandidate(const webrtc::IceCandidateInterface*) override {}

  rtc::scoped_refptr<PeerConnectionInterface> connection_;
  wyltest::Event gathered_;
  rtc::Event pictureArrived_;
};

/// A client that never receives a description, and the connection at the other end.
class RemoteAnswerTest : public testing::Test {
 protected:
  RemoteAnswerTest() {
    answer_ = rtcimp::makeAnswerTemplate(textOf(*Connection(*factory_, nullptr).create(SdpType::kOffer))).sdp;
  }

  /// As the client does it whenever its own media or those of others change. "" or what is wrong.
  std::string negotiate() {
    Description offer = client_.create(SdpType::kOffer);
    rtcimp::setHeaderExtensionIds(*offer);
    rtcimp::setVideoSimulcastLayers(*offer, "alice-camera", layers_);
    rtcimp::setIceCredentials(*offer, kUfrag, kPassword);
    server_.set(webrtc::CreateSessionDescription(SdpType::kOffer, textOf(*offer)), /*isLocal=*/false);
    Description reply = server_.create(SdpType::kAnswer);
    rtcimp::setIceCredentials(*reply, kUfrag, kPassword);
    server_.set(std::move(reply), /*isLocal=*/true);

    if (std::string error = client_.set(std::move(offer), /*isLocal=*/true); !error.empty()) return error;
    Description answer = webrtc::CreateSessionDescription(SdpType::kAnswer, answer_);
    rtcimp::setIceCredentials(*answer, kUfrag, kPassword);
    rtcimp::setDtlsSetup(*answer, "active");
    const auto digest = rtc::SSLFingerprint::CreateUnique("sha-1", *certificate_->identity());
    rtcimp::setDtlsFingerprint(*answer, digest->GetRfc4572Fingerprint());
    return client_.set(std::move(answer), /*isLocal=*/false);
  }

  /// The server tells where it is.
  void exchangeCandidates() {
    const Description server = webrtc::CreateSessionDescription(SdpType::kAnswer, server_.gatheredDescription());
    const auto* const candidates = server->candidates(0);
    for (size_t i = 0; i < candidates->count(); ++i) client_->AddIceCandidate(candidates->at(i));
  }

  /// False when the stream is refused.
  bool subscribe(cricket::MediaType type, const std::string& lines, const std::string& name = "remote") {
    const Description answer = webrtc::CreateSessionDescription(SdpType::kAnswer, answer_);
    const bool isAdded = rtcimp::addStreamSdp(*answer, type, lines, "somebody", name).has_value();
    answer_ = textOf(*answer);
    return isAdded;
  }

  rtcimp::ThreadManagerImp threads_;
  const rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> factory_ = wyltest::silentFactory(threads_);
  const rtc::scoped_refptr<rtc::RTCCertificate> certificate_ =
      rtc::RTCCertificateGenerator::GenerateCertificate(rtc::KeyParams::ECDSA(), absl::nullopt);
  Connection client_{*factory_, nullptr};
  Connection server_{*factory_, certificate_};
  std::string answer_;
  int layers_ = 1;
};

TEST_F(RemoteAnswerTest, CarriesPublishedAndSubscribedVideo) {
  ASSERT_EQ(negotiate(), "");
  exchangeCandidates();

  const auto alice = rtc::make_ref_counted<GreyCamera>();
  client_->AddTrack(factory_->CreateVideoTrack("alice-camera", alice.get()), {"alice"});
  ASSERT_EQ(negotiate(), "");
  EXPECT_TRUE(server_.sees(*alice));

  const auto bob = rtc::make_ref_counted<GreyCamera>();
  server_->AddTrack(factory_->CreateVideoTrack("bob-camera", bob.get()), {"bob"});
  ASSERT_EQ(negotiate(), "");
  uint32_t ssrc = 0;
  const std::string lines = rtcimp::getStreamSdp(*server_->local_description(), MEDIA_TYPE_VIDEO, "bob-camera", ssrc);
  ASSERT_TRUE(subscribe(MEDIA_TYPE_VIDEO, lines));
  ASSERT_EQ(negotiate(), "");
  EXPECT_TRUE(client_.sees(*bob));
  EXPECT_TRUE(server_.sees(*alice));

  const Description answer = webrtc::CreateSessionDescription(SdpType::kAnswer, answer_);
  rtcimp::deleteStreamSdp(*answer, MEDIA_TYPE_VIDEO, "remote");
  answer_ = textOf(*answer);
  ASSERT_EQ(negotiate(), "");
  EXPECT_EQ(client_->remote_streams()->count(), 0);
}

TEST_F(RemoteAnswerTest, SendsTheLayersThatWereAddedToTheOffer) {
  layers_ = 3;
  const auto alice = rtc::make_ref_counted<GreyCamera>();
  const auto sender = client_->AddTrack(factory_->CreateVideoTrack("alice-camera", alice.get()), {"alice"}).MoveValue();

  ASSERT_EQ(negotiate(), "");
  exchangeCandidates();

  EXPECT_EQ(sender->GetParameters().encodings.size(), 3);
  EXPECT_TRUE(server_.sees(*alice));
}

TEST(StreamLinesTest, HoldAllThatOtherClientsRead) {
  cricket::StreamParams stream;
  stream.id = "alice camera_main";  // The media engine would not read the blank.
  stream.cname = "x7Jq";
  stream.set_stream_ids({"alice"});
  stream.ssrcs = {1000, 1001};
  stream.ssrc_groups = {{"FID", {1000, 1001}}};

  EXPECT_EQ(rtcimp::writeStreamLines(stream),
            "a=ssrc-group:FID 1000 1001\r\n"
            "a=ssrc:1000 cname:x7Jq\r\n"
            "a=ssrc:1000 msid:alice alice_camera_main\r\n"
            "a=ssrc:1000 mslabel:alice\r\n"
            "a=ssrc:1000 label:alice_camera_main\r\n"
            "a=ssrc:1001 cname:x7Jq\r\n"
            "a=ssrc:1001 msid:alice alice_camera_main\r\n"
            "a=ssrc:1001 mslabel:alice\r\n"
            "a=ssrc:1001 label:alice_camera_main\r\n");
}

TEST_F(RemoteAnswerTest, MediaThatTheAnswerLacksJoinTheOthers) {
  const Description answer = webrtc::CreateSessionDescription(SdpType::kAnswer, answer_);
  rtcimp::setIceCredentials(*answer, kUfrag, kPassword);
  answer->description()->RemoveContentByName("audio");
  answer->description()->RemoveTransportInfoByName("audio");

  ASSERT_TRUE(rtcimp::addStreamSdp(*answer, MEDIA_TYPE_AUDIO, source("10", "t"), "anna", "microphone"));

  const std::string text = textOf(*answer);
  const std::string audio = text.substr(text.find("m=audio"));
  EXPECT_THAT(audio, AllOf(HasSubstr("opus/48000/2"), HasSubstr("a=ice-ufrag:room"), HasSubstr("microphone")));
}

TEST_F(RemoteAnswerTest, NoAnnouncedStreamEndsTheConnection) {
  const wyltest::LoggedLines log(rtc::LS_INFO);  // The media engine asserts that what it logs fits.
  ASSERT_TRUE(subscribe(MEDIA_TYPE_VIDEO, source("5000", "t"), "camera"));
  ASSERT_EQ(negotiate(), "");

  const std::string many = [] {
    std::string ssrcs;
    for (int i = 0; i < 200; ++i) ssrcs += " " + std::to_string(4000000000 + i);
    return ssrcs;
  }();
  const struct {
    const char* what;
    cricket::MediaType type;
    std::string lines;
  } kRefused[] = {
      {"nothing", MEDIA_TYPE_VIDEO, ""},
      {"no names", MEDIA_TYPE_VIDEO, "a=ssrc-group:FID 10 11\r\na=ssrc:10 cname:c\r\na=ssrc:11 cname:c\r\n"},
      {"fewer names than sources", MEDIA_TYPE_VIDEO, source("10", "t") + "a=ssrc:11 cname:c\r\n"},
      {"no track", MEDIA_TYPE_VIDEO, "a=ssrc:10 msid:s\r\n"},
      {"too many names", MEDIA_TYPE_VIDEO, "a=ssrc:10 msid:s t u\r\n"},
      {"no number", MEDIA_TYPE_VIDEO, source("ten", "t")},
      {"too large a number", MEDIA_TYPE_VIDEO, source("4294967296", "t")},
      {"a repair that is not there", MEDIA_TYPE_VIDEO, "a=ssrc-group:FID 10 12\r\n" + source("10", "t")},
      {"repairs for one layer of two", MEDIA_TYPE_VIDEO,
       "a=ssrc-group:SIM 10 20\r\na=ssrc-group:FID 10 11\r\n" + source("10", "t") + source("11", "t") +
           source("20", "t")},
      {"two streams", MEDIA_TYPE_VIDEO, source("10", "t") + source("11", "u")},
      {"two sources of one sound", MEDIA_TYPE_AUDIO, source("10", "t") + source("11", "t")},
      {"somebody else's source", MEDIA_TYPE_VIDEO, source("5000", "t")},
      {"a source of other media", MEDIA_TYPE_AUDIO, source("5000", "t")},
      {"a long name", MEDIA_TYPE_VIDEO, source("10", std::string(3000, 't'))},
      {"a long group", MEDIA_TYPE_VIDEO, "a=ssrc-group:FID 10" + many + "\r\n" + source("10", "t")},
  };
  for (const auto& [what, type, lines] : kRefused) {
    SCOPED_TRACE(what);
    EXPECT_FALSE(subscribe(type, lines));
    ASSERT_EQ(negotiate(), "");
  }

  const std::string kHarmless[] = {source("4294967295", "last"),
                                   "a=ssrc-group:FID 30 30\r\na=ssrc-group:XY 30 7\r\n" + source("30", "odd")};
  std::string name = "a";
  for (const std::string& lines : kHarmless) {
    SCOPED_TRACE(lines);
    EXPECT_TRUE(subscribe(MEDIA_TYPE_VIDEO, lines, name += "a"));
    ASSERT_EQ(negotiate(), "");
  }
}

}  // namespace
