#ifndef WYL_MEDIAEXT_RSFEC_RSFECCALL_H_
#define WYL_MEDIAEXT_RSFEC_RSFECCALL_H_

#include <memory>

#include "api/call/call_factory_interface.h"

namespace rtcimp {

/// For `PeerConnectionFactoryDependencies::call_factory`: video survives heavy loss wherever both ends have agreed on
/// forward error correction. Others only have lost packets sent again.
///
/// Inside the media engine the scheme goes by the name of its own, "flexfec-03", which takes its place.
std::unique_ptr<webrtc::CallFactoryInterface> CreateRsfecCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner = webrtc::CreateCallFactory());

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_RSFEC_RSFECCALL_H_
