#include "wyl/wylbase/peerconnection/probeoffer.h"

#include <memory>
#include <utility>

#include "p2p/base/port_allocator.h"
#include "wyl/log/log.h"
#include "wyl/stream/peerfactory.h"
#include "wyl/wylbase/peerconnection/descriptionobserver.h"
#include "wyl/wylbase/peerconnection/sdp.h"

namespace rtcimp {
namespace {

using webrtc::PeerConnectionInterface;

/// Nobody calls.
class FakePeerClient : public webrtc::PeerConnectionObserver {
  void OnSignalingChange(PeerConnectionInterface::SignalingState /*state*/) override {}
  void OnIceGatheringChange(PeerConnectionInterface::IceGatheringState /*state*/) override {}
  void OnIceCandidate(const webrtc::IceCandidateInterface* /*candidate*/) override {}
  void OnDataChannel(rtc::scoped_refptr<webrtc::DataChannelInterface> /*channel*/) override {}
};

}  // namespace

PeerConnectionInterface::RTCConfiguration mediaConfiguration() {
  PeerConnectionInterface::RTCConfiguration configuration;
  configuration.sdp_semantics = webrtc::SdpSemantics::kPlanB_DEPRECATED;  // One section for all video, as the server.
  configuration.bundle_policy = PeerConnectionInterface::kBundlePolicyBalanced;
  configuration.rtcp_mux_policy = PeerConnectionInterface::kRtcpMuxPolicyRequire;
  // Where the adapters that media may use lead nowhere, the system knows a way: a server on this machine, a VPN.
  configuration.port_allocator_config.flags = cricket::PORTALLOCATOR_ENABLE_ANY_ADDRESS_PORTS;
  return configuration;
}

PeerConnectionInterface::RTCOfferAnswerOptions offerOptions(bool restartIce) {
  PeerConnectionInterface::RTCOfferAnswerOptions options;
  options.offer_to_receive_audio = options.offer_to_receive_video = 1;
  options.ice_restart = restartIce;
  return options;
}

const std::string& offeredVideoCodecs() {
  static std::string codecs;
  if (codecs.empty()) codecs = CreateProbeOfferSdp();
  return codecs;
}

std::string CreateProbeOfferSdp() {
  FakePeerClient client;
  const auto connection = StreamFactoryAdatper::CreatePeerConnection(mediaConfiguration(), &client);
  if (!connection) return "";

  const auto observer = StreamOptCreateSessionDescriptionObserver::Create();
  connection->CreateOffer(observer.get(), offerOptions());
  std::string offer;
  if (const auto description = observer->GetDescription()) description->ToString(&offer);
  connection->Close();
  return offer.empty() ? "" : saveLocalOfferSdp(offer);
}

}  // namespace rtcimp
