#include "tests/service/tests/engineclient.h"

#include <algorithm>
#include <future>
#include <random>
#include <stdexcept>
#include <thread>
#include <utility>

#include "api/audio_codecs/builtin_audio_decoder_factory.h"
#include "api/audio_codecs/builtin_audio_encoder_factory.h"
#include "api/create_peerconnection_factory.h"
#include "api/stats/rtcstats_objects.h"
#include "api/task_queue/default_task_queue_factory.h"
#include "api/video/i420_buffer.h"
#include "api/video_codecs/builtin_video_decoder_factory.h"
#include "api/video_codecs/builtin_video_encoder_factory.h"
#include "media/base/adapted_video_track_source.h"
#include "modules/audio_device/include/audio_device.h"
#include "p2p/base/port_allocator.h"
#include "pc/media_session.h"
#include "rtc_base/event.h"
#include "rtc_base/ssl_adapter.h"
#include "rtc_base/thread.h"
#include "rtc_base/time_utils.h"

namespace wyltest {
namespace {

using Description = std::unique_ptr<webrtc::SessionDescriptionInterface>;

class Engine {
 public:
  static rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> factory() {
    static const Engine engine;
    return engine.factory_;
  }

 private:
  Engine() {
    rtc::InitializeSSL();
    for (const auto& thread : {network_.get(), worker_.get(), signaling_.get()}) thread->Start();
    const auto sound = worker_->BlockingCall(
        [this] { return webrtc::AudioDeviceModule::Create(webrtc::AudioDeviceModule::kDummyAudio, queues_.get()); });
    factory_ = webrtc::CreatePeerConnectionFactory(
        network_.get(), worker_.get(), signaling_.get(), sound, webrtc::CreateBuiltinAudioEncoderFactory(),
        webrtc::CreateBuiltinAudioDecoderFactory(), webrtc::CreateBuiltinVideoEncoderFactory(),
        webrtc::CreateBuiltinVideoDecoderFactory(), nullptr, nullptr);
    webrtc::PeerConnectionFactoryInterface::Options options;  // As the kit has them.
    options.network_ignore_mask = rtc::ADAPTER_TYPE_LOOPBACK;
    options.crypto_options.srtp.enable_gcm_crypto_suites = true;
    factory_->SetOptions(options);
  }

  const std::unique_ptr<webrtc::TaskQueueFactory> queues_ = webrtc::CreateDefaultTaskQueueFactory();
  const std::unique_ptr<rtc::Thread> network_ = rtc::Thread::CreateWithSocketServer();
  const std::unique_ptr<rtc::Thread> worker_ = rtc::Thread::Create();
  const std::unique_ptr<rtc::Thread> signaling_ = rtc::Thread::Create();
  rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> factory_;
};

struct Created : webrtc::CreateSessionDescriptionObserver {
  void OnSuccess(webrtc::SessionDescriptionInterface* description) override {
    result.set_value(Description(description));
  }
  void OnFailure(webrtc::RTCError error) override {
    result.set_exception(std::make_exception_ptr(std::runtime_error(error.message())));
  }
  std::promise<Description> result;
};

struct Applied : webrtc::SetSessionDescriptionObserver {
  void OnSuccess() override { result.set_value(); }
  void OnFailure(webrtc::RTCError error) override {
    result.set_exception(std::make_exception_ptr(std::runtime_error(error.message())));
  }
  std::promise<void> result;
};

struct Reported : webrtc::RTCStatsCollectorCallback {
  void OnStatsDelivered(const rtc::scoped_refptr<const webrtc::RTCStatsReport>& report) override {
    result.set_value(report);
  }
  std::promise<rtc::scoped_refptr<const webrtc::RTCStatsReport>> result;
};

cricket::VideoContentDescription& videoOf(webrtc::SessionDescriptionInterface& description) {
  return *cricket::GetFirstVideoContentDescription(description.description());
}

void addLayers(cricket::StreamParams& stream, int count) {
  const uint32_t first = stream.first_ssrc();
  stream.ssrcs.clear();
  for (int i = 0; i < count; ++i) stream.ssrcs.push_back(first + 2000 * i);
  stream.ssrc_groups = {{cricket::kSimSsrcGroupSemantics, stream.ssrcs}};
}

/// As the kit does, because the server counts on it.
void numberExtensions(webrtc::SessionDescriptionInterface& description) {
  for (cricket::ContentInfo& content : description.description()->contents()) {
    content.media_description()->set_rtp_header_extensions({{webrtc::RtpExtension::kTimestampOffsetUri, 2},
                                                            {webrtc::RtpExtension::kAbsSendTimeUri, 3},
                                                            {webrtc::RtpExtension::kTransportSequenceNumberUri, 5}});
  }
}

std::string textOf(const webrtc::SessionDescriptionInterface& description) {
  std::string text;
  description.ToString(&text);
  return text;
}

}  // namespace

/// Its pictures are noise, so that the encoder uses all the bandwidth that it gets.
class EngineClient::Camera : public rtc::AdaptedVideoTrackSource {
 public:
  ~Camera() override {
    stopped_.Set();
    thread_.join();
  }

 private:
  SourceState state() const override { return kLive; }
  bool remote() const override { return false; }
  bool is_screencast() const override { return false; }
  absl::optional<bool> needs_denoising() const override { return false; }

  void run() {
    std::minstd_rand noise;
    do {
      const auto picture = webrtc::I420Buffer::Create(640, 360);
      webrtc::I420Buffer::SetBlack(picture.get());
      std::generate_n(picture->MutableDataY(), 640 * 360, noise);
      OnFrame(
          webrtc::VideoFrame::Builder().set_video_frame_buffer(picture).set_timestamp_us(rtc::TimeMicros()).build());
    } while (!stopped_.Wait(webrtc::TimeDelta::Millis(33)));
  }

  rtc::Event stopped_;
  std::thread thread_{[this] { run(); }};
};

EngineClient::EngineClient(const MediaServer::Invitation& server, const std::string& protocol)
    : EngineClient(server, Engine::factory(), protocol) {}

EngineClient::EngineClient(const MediaServer::Invitation& server, rtc::scoped_refptr<Factory> factory,
                           const std::string& protocol)
    : server_(server), factory_(std::move(factory)) {
  webrtc::PeerConnectionInterface::RTCConfiguration configuration;
  configuration.sdp_semantics = webrtc::SdpSemantics::kPlanB_DEPRECATED;
  // The server is at the loopback address, and the engine ignores the loopback interface: a machine without another one
  // needs this to have any socket.
  configuration.port_allocator_config.flags = cricket::PORTALLOCATOR_ENABLE_ANY_ADDRESS_PORTS;
  connection_ =
      factory_->CreatePeerConnectionOrError(configuration, webrtc::PeerConnectionDependencies(this)).MoveValue();
  negotiate();
  for (const std::string& text : server_.candidates) {
    const std::unique_ptr<webrtc::IceCandidateInterface> candidate(
        webrtc::CreateIceCandidate("audio", 0, text, nullptr));
    if (candidate->candidate().protocol() == protocol) connection_->AddIceCandidate(candidate.get());
  }
}

EngineClient::~EngineClient() { connection_->Close(); }

cricket::StreamParams EngineClient::publish(int layers) { return publish(rtc::make_ref_counted<Camera>(), layers); }

cricket::StreamParams EngineClient::publish(rtc::scoped_refptr<webrtc::VideoTrackSourceInterface> camera, int layers) {
  layers_ = layers;
  camera_ = std::move(camera);
  const auto track = factory_->CreateVideoTrack("camera", camera_.get());
  connection_->AddTrack(track, {"stream"});
  negotiate();
  return cricket::GetFirstVideoContentDescription(connection_->local_description()->description())->streams().front();
}

cricket::StreamParams EngineClient::publishSound() {
  connection_->AddTrack(factory_->CreateAudioTrack("microphone", factory_->CreateAudioSource({}).get()), {"stream"});
  negotiate();
  return cricket::GetFirstAudioContentDescription(connection_->local_description()->description())->streams().front();
}

void EngineClient::subscribe(const std::vector<cricket::StreamParams>& streams, cricket::MediaType type) {
  const Description answer = webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, answer_);
  auto& media = *cricket::GetFirstMediaContent(answer->description(), type)->media_description();
  for (const cricket::StreamParams& stream : streams) media.AddStream(stream);
  answer->description()->set_msid_signaling(cricket::kMsidSignalingSsrcAttribute);
  answer_ = textOf(*answer);
  negotiate();
}

void EngineClient::awaitPictures(int count) {
  while (count-- > 0) pictures_.next([](int) { return true; }, "picture");
}

void EngineClient::awaitPicture(int width) {
  pictures_.takeAll();
  pictures_.next([width](int other) { return other == width; }, "picture of this width");
}

rtc::scoped_refptr<const webrtc::RTCStatsReport> EngineClient::statistics() {
  const auto reported = rtc::make_ref_counted<Reported>();
  connection_->GetStats(reported.get());
  return reported->result.get_future().get();
}

double EngineClient::bandwidthEstimate() {
  const auto report = statistics();
  double estimate = 0;
  for (const auto* pair : report->GetStatsOfType<webrtc::RTCIceCandidatePairStats>()) {
    estimate = std::max(estimate, pair->available_outgoing_bitrate.ValueOrDefault(0));
  }
  return estimate;
}

void EngineClient::negotiate() {
  const auto created = rtc::make_ref_counted<Created>();
  webrtc::PeerConnectionInterface::RTCOfferAnswerOptions options;
  options.offer_to_receive_audio = 1;
  options.offer_to_receive_video = 1;
  connection_->CreateOffer(created.get(), options);
  Description offer = created->result.get_future().get();
  numberExtensions(*offer);
  if (answer_.empty()) answer_ = answerTo(*offer);
  for (cricket::TransportInfo& transport : offer->description()->transport_infos())
    useCredentials(transport.description);
  if (layers_ > 1) addLayers(videoOf(*offer).mutable_streams().front(), layers_);

  const auto offered = rtc::make_ref_counted<Applied>();
  connection_->SetLocalDescription(offered.get(), offer.release());
  offered->result.get_future().get();
  const auto answered = rtc::make_ref_counted<Applied>();
  connection_->SetRemoteDescription(answered.get(),
                                    webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, answer_).release());
  answered->result.get_future().get();
}

std::string EngineClient::answerTo(const webrtc::SessionDescriptionInterface& offer) const {
  const Description answer = webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, textOf(offer));
  for (cricket::ContentInfo& content : answer->description()->contents()) {
    content.media_description()->set_direction(webrtc::RtpTransceiverDirection::kSendRecv);
  }
  auto& audio = *cricket::GetFirstAudioContentDescription(answer->description());
  auto voices = audio.codecs();
  for (cricket::AudioCodec& codec : voices) codec.SetParam("repeats", 1);  // What the kit knows such servers by.
  audio.set_codecs(voices);
  auto codecs = videoOf(*answer).codecs();
  std::erase_if(codecs, [](const cricket::VideoCodec& codec) { return codec.name != cricket::kVp8CodecName; });
  videoOf(*answer).set_codecs(codecs);
  for (cricket::TransportInfo& transport : answer->description()->transport_infos()) {
    useCredentials(transport.description);
    transport.description.connection_role = *cricket::StringToConnectionRole(server_.setup);
    transport.description.identity_fingerprint =
        rtc::SSLFingerprint::CreateUniqueFromRfc4572("sha-1", server_.fingerprint);
  }
  return textOf(*answer);
}

void EngineClient::useCredentials(cricket::TransportDescription& transport) const {
  transport.ice_ufrag = server_.iceUfrag;
  transport.ice_pwd = server_.icePassword;
}

void EngineClient::OnAddStream(rtc::scoped_refptr<webrtc::MediaStreamInterface> stream) {
  for (const auto& track : stream->GetVideoTracks()) track->AddOrUpdateSink(this, {});
}

}  // namespace wyltest
