#include "wyl/wylbase/peerconnection/description/mediaconfiguration.h"

#include "p2p/base/port_allocator.h"
#include "rtc_base/network_constants.h"
#include "wyl/wylcommon/options/rtcoption.h"

namespace rtcimp {
namespace {

/// One socket that is bound to no adapter takes the way that the system knows at the moment, also after a change of
/// network. Only an application that rules out some kinds of adapters needs a socket for each of the others; where
/// these lead nowhere, the system may still know a way, as to a server on this machine.
uint32_t adapterFlags() {
  const int32_t ignored = RTCOption::Instance()->get<int32_t>(qelv::wyl::eo_network_ignore_mask);
  const bool rulesOutSome = (ignored & ~rtc::ADAPTER_TYPE_LOOPBACK) != 0;
  return rulesOutSome ? cricket::PORTALLOCATOR_ENABLE_ANY_ADDRESS_PORTS
                      : cricket::PORTALLOCATOR_DISABLE_ADAPTER_ENUMERATION;
}

}  // namespace

using webrtc::PeerConnectionInterface;

PeerConnectionInterface::RTCConfiguration mediaConfiguration() {
  PeerConnectionInterface::RTCConfiguration configuration;
  configuration.sdp_semantics = webrtc::SdpSemantics::kPlanB_DEPRECATED;  // One section for all video, as the server.
  configuration.bundle_policy = PeerConnectionInterface::kBundlePolicyBalanced;
  configuration.rtcp_mux_policy = PeerConnectionInterface::kRtcpMuxPolicyRequire;
  configuration.port_allocator_config.flags = adapterFlags();
  // In milliseconds, but the checks: whoever joins or has lost the way looks for it 50 times a second, and a way on
  // which nothing comes for 600 ms is lost. An interval for the keep-alives of STUN would end the process: the engine
  // applies it to ports that it does not have yet.
  configuration.ice_check_interval_weak_connectivity = 20;
  configuration.ice_check_interval_strong_connectivity = 200;
  configuration.stable_writable_connection_ping_interval_ms = 200;
  configuration.ice_connection_receiving_timeout = 600;
  configuration.ice_unwritable_timeout = 5000;
  configuration.ice_unwritable_min_checks = 100;
  configuration.audio_jitter_buffer_fast_accelerate = true;  // What was late once, is in time again soon.
  return configuration;
}

PeerConnectionInterface::RTCOfferAnswerOptions offerOptions(bool restartIce) {
  PeerConnectionInterface::RTCOfferAnswerOptions options;
  options.offer_to_receive_audio = options.offer_to_receive_video = 1;
  options.ice_restart = restartIce;
  return options;
}

}  // namespace rtcimp
