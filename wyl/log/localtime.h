#ifndef WYL_LOG_LOCALTIME_H_
#define WYL_LOG_LOCALTIME_H_

#include <string>

namespace rtcimp {

/// The local time of day, formatted like `strftime` does; the second form adds "." and the milliseconds.
std::string localTime(const char* format);
std::string localTimeWithMillis(const char* format);

}  // namespace rtcimp

#endif  // WYL_LOG_LOCALTIME_H_
