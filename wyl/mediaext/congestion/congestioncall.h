#ifndef WYL_MEDIAEXT_CONGESTION_CONGESTIONCALL_H_
#define WYL_MEDIAEXT_CONGESTION_CONGESTIONCALL_H_

#include <memory>

#include "api/call/call_factory_interface.h"

namespace rtcimp {

/// For `PeerConnectionFactoryDependencies::call_factory`: calls that send as much as their link carries, and repair
/// nothing that has grown old there. It takes `LossController` for the rate.
std::unique_ptr<webrtc::CallFactoryInterface> CreateCongestionCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner = webrtc::CreateCallFactory());

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_CONGESTIONCALL_H_
