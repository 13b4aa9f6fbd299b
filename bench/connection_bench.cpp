// How long a room's media connection takes from the join reply to "connected", beside two connections of the bare media
// engine that are told of each other directly.

#include <benchmark/benchmark.h>

#include <cstdlib>

#include "tests/service/standinservice.h"
#include "wyl/stream/streamfactoryadatper.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylbase/peerconnection/description/descriptionobserver.h"
#include "wyl/wylbase/peerconnection/description/mediaconfiguration.h"
#include "wyl/wylbase/peerconnection/description/probeoffer.h"
#include "wyl/wylbase/peerconnection/session/mediaconnection.h"

namespace {

using namespace rtcimp;
using webrtc::PeerConnectionInterface;
using webrtc::SdpType;

template <typename Call>
void onSdkThread(Call call) {
  ThreadManagerImp::Instance()->getSdkThread()->BlockingCall(call);
}

class Connected final : public MediaConnection::Owner {
 public:
  void wait() { connected_.Wait(rtc::Event::kForever); }

 private:
  void onStateChange(StreamState state) override {
    if (state == StreamState::connected) connected_.Set();
  }
  void onExchanged() override {}
  void onRefused() override { std::abort(); }

  rtc::Event connected_;
};

void connectToAMediaServer(benchmark::State& state) {
  wyltest::StandInService service;
  std::string answerTemplate;
  onSdkThread([&] { answerTemplate = CreateProbeOfferSdp().sdp; });
  for (auto _ : state) {
    state.PauseTiming();
    const wyltest::MediaServer::Invitation server = service.media().admit(1);
    Connected connected;
    MediaConnection connection(connected, ThreadManagerImp::Instance()->getSdkThread());
    state.ResumeTiming();
    onSdkThread([&] {
      connection.setParams({.setup = server.setup,
                            .iceUfrag = server.iceUfrag,
                            .icePwd = server.icePassword,
                            .finger_print = server.fingerprint,
                            .answerTemplate = answerTemplate});
      if (connection.open() != 0 || connection.exchange(connection.createOffer()) != 0) std::abort();
      for (const std::string& text : server.candidates) connection.setRemoteICECandidate("audio", 0, text);
    });
    connected.wait();
    state.PauseTiming();
    onSdkThread([&] { connection.close(); });
    state.ResumeTiming();
  }
}
BENCHMARK(connectToAMediaServer)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(100);

class BarePeer : public webrtc::PeerConnectionObserver {
 public:
  BarePeer() : connection_(StreamFactoryAdatper::CreatePeerConnection(mediaConfiguration(), this)) {}
  ~BarePeer() override { connection_->Close(); }

  void meet(BarePeer& other) {
    other_ = &other;
    other.other_ = this;
    const std::string offer = describe(SdpType::kOffer);
    other.take(SdpType::kOffer, offer);
    take(SdpType::kAnswer, other.describe(SdpType::kAnswer));
    connected_.Wait(rtc::Event::kForever);
  }

 private:
  std::string describe(SdpType type) {
    const auto made = StreamOptCreateSessionDescriptionObserver::Create();
    type == SdpType::kOffer ? connection_->CreateOffer(made.get(), offerOptions())
                            : connection_->CreateAnswer(made.get(), offerOptions());
    auto description = made->GetDescription();
    std::string text;
    description->ToString(&text);
    const auto set = StreamOptSetSessionDescriptionObserver::Create();
    connection_->SetLocalDescription(set.get(), description.release());
    set->CheckSetDescSuccess();
    return text;
  }

  void take(SdpType type, const std::string& text) {
    const auto set = StreamOptSetSessionDescriptionObserver::Create();
    connection_->SetRemoteDescription(set.get(), webrtc::CreateSessionDescription(type, text).release());
    set->CheckSetDescSuccess();
  }

  void OnIceCandidate(const webrtc::IceCandidateInterface* candidate) override {
    other_->connection_->AddIceCandidate(candidate);
  }
  void OnIceConnectionChange(PeerConnectionInterface::IceConnectionState state) override {
    if (state == PeerConnectionInterface::kIceConnectionConnected) connected_.Set();
  }
  void OnSignalingChange(PeerConnectionInterface::SignalingState /*state*/) override {}
  void OnIceGatheringChange(PeerConnectionInterface::IceGatheringState /*state*/) override {}
  void OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface> /*channel*/) override {}

  const rtc::scoped_refptr<PeerConnectionInterface> connection_;
  BarePeer* other_ = nullptr;
  rtc::Event connected_;
};

void connectTwoOfTheBareEngine(benchmark::State& state) {
  for (auto _ : state) {
    auto caller = std::make_unique<BarePeer>(), callee = std::make_unique<BarePeer>();
    caller->meet(*callee);
    state.PauseTiming();
    caller.reset();
    callee.reset();
    state.ResumeTiming();
  }
}
BENCHMARK(connectTwoOfTheBareEngine)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(100);

}  // namespace
