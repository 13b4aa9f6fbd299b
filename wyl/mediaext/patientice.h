#ifndef WYL_MEDIAEXT_PATIENTICE_H_
#define WYL_MEDIAEXT_PATIENTICE_H_

#include <memory>

#include "api/ice_transport_interface.h"

namespace rtcimp {

/// For `PeerConnectionDependencies::ice_transport_factory`: the connection never gives up the ways to the other end
/// that it knows, however long nobody answers, and finds an end that is back at once.
///
/// The media engine alone gives them up after 15 s. The application then has to restart ICE, which needs the other
/// end's help and keeps the sockets of every attempt.
std::unique_ptr<webrtc::IceTransportFactory> CreatePatientIce();

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_PATIENTICE_H_
