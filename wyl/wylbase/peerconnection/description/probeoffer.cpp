#include "wyl/wylbase/peerconnection/description/probeoffer.h"

#include "wyl/stream/streamfactoryadatper.h"
#include "wyl/wylbase/peerconnection/description/descriptionobserver.h"
#include "wyl/wylbase/peerconnection/description/mediaconfiguration.h"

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

AnswerTemplate CreateProbeOfferSdp() {
  FakePeerClient client;
  const auto connection = StreamFactoryAdatper::CreatePeerConnection(mediaConfiguration(), &client);
  if (!connection) return {};

  const auto observer = StreamOptCreateSessionDescriptionObserver::Create();
  connection->CreateOffer(observer.get(), offerOptions());
  std::string offer;
  if (const auto description = observer->GetDescription()) description->ToString(&offer);
  connection->Close();
  return makeAnswerTemplate(offer);
}

}  // namespace rtcimp
