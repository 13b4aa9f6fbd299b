#ifndef WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_MEDIACONFIGURATION_H_
#define WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_MEDIACONFIGURATION_H_

#include "api/peer_connection_interface.h"

namespace rtcimp {

/// What every connection to a media server has in common.
webrtc::PeerConnectionInterface::RTCConfiguration mediaConfiguration();

/// Offers and answers speak of sound and video even where nothing is sent.
webrtc::PeerConnectionInterface::RTCOfferAnswerOptions offerOptions(bool restartIce = false);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_MEDIACONFIGURATION_H_
