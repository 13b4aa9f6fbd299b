#include "bench/sides.h"

#include "api/audio_codecs/audio_decoder_factory_template.h"
#include "api/audio_codecs/audio_encoder_factory_template.h"
#include "api/audio_codecs/opus/audio_decoder_opus.h"
#include "api/audio_codecs/opus/audio_encoder_opus.h"
#include "api/create_peerconnection_factory.h"
#include "api/video_codecs/builtin_video_decoder_factory.h"
#include "api/video_codecs/builtin_video_encoder_factory.h"
#include "bench/roomcall.h"
#include "wyl/mediaext/peerfactorybuilder.h"

namespace wylbench {
namespace {

ClientCall::Engine bareEngine(rtcimp::ThreadManager& threads, const ClientCall::Sound& sound) {
  return webrtc::CreatePeerConnectionFactory(
      threads.getNetworkThread(), threads.getWorkerThread(), threads.getSignalingThread(), sound,
      webrtc::CreateAudioEncoderFactory<webrtc::AudioEncoderOpus>(),
      webrtc::CreateAudioDecoderFactory<webrtc::AudioDecoderOpus>(), webrtc::CreateBuiltinVideoEncoderFactory(),
      webrtc::CreateBuiltinVideoDecoderFactory(), nullptr, nullptr);
}

ClientCall::Engine kitsEngine(rtcimp::ThreadManager& threads, const ClientCall::Sound& sound) {
  return rtcimp::BuildPeerFactory(threads, sound);
}

}  // namespace

OwnNetwork network;

ClientCall::Build engineOf(Side side) { return side == Side::kit ? kitsEngine : bareEngine; }

std::unique_ptr<Call> callOfAnna(Side side, const wyltest::LinkQuality& link, const std::string& host, bool hasSizes,
                                 bool quickJoins) {
  if (side == Side::kit) return std::make_unique<RoomCall>(link, host, hasSizes, quickJoins);
  return std::make_unique<ClientCall>(engineOf(side), link, hasSizes ? 3 : 1, host);
}

std::unique_ptr<Call> callOfBoth(Side side, const Links& links, const std::string& host) {
  auto call = callOfAnna(side, links.annas, host);
  call->media().changeLinks(call->anna(), links.annas);  // Whichever way she comes from now on.
  call->media().setLinks(links.bens);
  call->comeBen();
  return call;
}

}  // namespace wylbench
