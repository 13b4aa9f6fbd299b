#include "wyl/wylbase/peerconnection/mediaconfiguration.h"

#include "p2p/base/port_allocator.h"

namespace rtcimp {

using webrtc::PeerConnectionInterface;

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

}  // namespace rtcimp
