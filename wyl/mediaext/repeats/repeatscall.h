#ifndef WYL_MEDIAEXT_REPEATS_REPEATSCALL_H_
#define WYL_MEDIAEXT_REPEATS_REPEATSCALL_H_

#include <memory>

#include "api/call/call_factory_interface.h"

namespace rtcimp {

/// The receiver's half of `RepeatingEncoder`: the media engine takes repeats as they come, but plays too soon for them.
/// In calls of this factory it waits.
std::unique_ptr<webrtc::CallFactoryInterface> CreateRepeatsCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner);

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_REPEATSCALL_H_
