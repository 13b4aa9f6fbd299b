#include "wyl/log/localtime.h"

#include <sys/time.h>

#include <cstdio>
#include <ctime>

namespace rtcimp {
namespace {

std::string formatted(const char* format, time_t time) {
  tm local{};
  localtime_r(&time, &local);
  char text[64];
  return {text, std::strftime(text, sizeof(text), format, &local)};
}

}  // namespace

std::string localTime(const char* format) { return formatted(format, std::time(nullptr)); }

std::string localTimeWithMillis(const char* format) {
  timeval now{};
  gettimeofday(&now, nullptr);
  char millis[8];
  std::snprintf(millis, sizeof(millis), ".%03d", static_cast<int>(now.tv_usec / 1000));
  return formatted(format, now.tv_sec) + millis;
}

}  // namespace rtcimp
