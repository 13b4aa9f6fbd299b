#include "wyl/wylcommon/offered/timetext.h"

#include "wyl/log/localtime.h"

namespace rtcbase {

void NormalizeTimeval(std::pair<int64_t, int64_t>& time) {
  auto& [seconds, microseconds] = time;
  seconds += microseconds / rtc::kNumMicrosecsPerSec;
  microseconds %= rtc::kNumMicrosecsPerSec;
  if (seconds > 0 && microseconds < 0) {
    --seconds;
    microseconds += rtc::kNumMicrosecsPerSec;
  } else if (seconds < 0 && microseconds > 0) {
    ++seconds;
    microseconds -= rtc::kNumMicrosecsPerSec;
  }
}

std::string LocalTimeStamp() { return rtcimp::localTime("%Y%m%d_%H%M%S"); }

}  // namespace rtcbase
