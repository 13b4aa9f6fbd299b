#include "wyl/wylcommon/timetext.h"

#include <ctime>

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

std::string LocalTimeStamp() {
  const time_t now = std::time(nullptr);
  tm local{};
  localtime_r(&now, &local);
  char text[64];
  return {text, std::strftime(text, sizeof(text), "%Y%m%d_%H%M%S", &local)};
}

}  // namespace rtcbase
