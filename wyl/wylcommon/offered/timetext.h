#ifndef WYL_WYLCOMMON_OFFERED_TIMETEXT_H_
#define WYL_WYLCOMMON_OFFERED_TIMETEXT_H_

#include <cstdint>
#include <string>
#include <utility>

#include "rtc_base/time_utils.h"

namespace rtcbase {

/// Seconds and microseconds: afterwards the microseconds are less than a second and no part is positive while the other
/// is negative.
void NormalizeTimeval(std::pair<int64_t, int64_t>& time);

/// The local time as "20260131_235959".
std::string LocalTimeStamp();

/// The media engine's clock: it never goes back and has no relation to the time of day.
inline int64_t MonotonicMillis() { return rtc::TimeMillis(); }
inline int64_t MonotonicMicros() { return rtc::TimeMicros(); }
inline int64_t MonotonicNanos() { return rtc::TimeNanos(); }

}  // namespace rtcbase

#endif  // WYL_WYLCOMMON_OFFERED_TIMETEXT_H_
