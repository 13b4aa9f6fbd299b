#ifndef WYL_WYLBASE_PEERCONNECTION_PROBEOFFER_H_
#define WYL_WYLBASE_PEERCONNECTION_PROBEOFFER_H_

#include <string>

namespace rtcimp {

/// The payload types of video in what this client offers, " vp8:96,h264:100,". Found out by the first call; empty while
/// there can be no media. On "SDKThread".
const std::string& offeredVideoCodecs();

/// Finds out what this client would offer, without connecting to anybody: makes the template of the server's answers
/// and returns the payload types of video.
std::string CreateProbeOfferSdp();

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_PROBEOFFER_H_
