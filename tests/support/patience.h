#ifndef TESTS_SUPPORT_PATIENCE_H_
#define TESTS_SUPPORT_PATIENCE_H_

#include "api/units/time_delta.h"

namespace wyltest {

/// How long a test waits for what must come. Only a failing test ever takes that long, however busy the machine is.
inline constexpr webrtc::TimeDelta kPatience = webrtc::TimeDelta::Seconds(60);

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PATIENCE_H_
