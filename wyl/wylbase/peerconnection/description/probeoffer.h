#ifndef WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_PROBEOFFER_H_
#define WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_PROBEOFFER_H_

#include "wyl/wylbase/peerconnection/description/sdp.h"

namespace rtcimp {

/// Finds out what this client would offer, without connecting to anybody. The first time in a process makes the media
/// engine's factory, too. On "SDKThread".
AnswerTemplate CreateProbeOfferSdp();

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_PROBEOFFER_H_
