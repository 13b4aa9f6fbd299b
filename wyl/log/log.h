#ifndef WYL_LOG_LOG_H_
#define WYL_LOG_LOG_H_

#include <atomic>
#include <string>
#include <string_view>

#include "rtc_base/logging.h"

/// The kit's log statements. A line reads "<object>: <method>: ", then free text and key=value items joined by ",":
///
///   WYL_LOG_OF(this, INFO) << "roomId=" << roomId << ",result=" << result;
///   WYL_LOG(WARNING) << "no such user";  // Where there is no object.
///
/// Severities are VERBOSE, INFO, WARNING and ERROR. A line that nobody wants costs one comparison. A log sink must not
/// log: it is called under the facility's lock.
#define WYL_LOG_OF(object, severity) \
  WYL_LOG_LINE(severity) << ::rtcimp::LoggedObject{object} << ": " << ::rtcimp::methodName(__PRETTY_FUNCTION__) << ": "
#define WYL_LOG(severity) WYL_LOG_LINE(severity) << ::rtcimp::methodName(__PRETTY_FUNCTION__) << ": "

/// What public calls begin with: when a check fails, its code is the call's answer, and an error line says so.
///
///   WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));
#define WYL_RETURN_IF_FAILED(check)                                                                           \
  do {                                                                                                        \
    if (const int failure = (check); failure != 0) {                                                          \
      WYL_LOG_LINE(ERROR) << ::rtcimp::methodName(__PRETTY_FUNCTION__) << " Failed: (RT_FAILED(" #check "))"; \
      return failure;                                                                                         \
    }                                                                                                         \
  } while (false)

#define WYL_LOG_LINE(severity)                \
  ::rtcimp::isLogged(::rtc::LS_##severity) && \
      RTC_LOG_FILE_LINE(::rtc::LS_##severity, static_cast<const char*>(__FILE__), __LINE__)

namespace rtcimp {

/// The lowest severity that any sink wants; `rtc::LS_NONE` until an application asks for logs.
extern std::atomic<int> lowestLoggedSeverity;

inline bool isLogged(rtc::LoggingSeverity severity) {
  return severity >= lowestLoggedSeverity.load(std::memory_order_relaxed);
}

/// "join" of "int rtcimp::RoomImp::join(const User &)", and of a lambda in it.
constexpr std::string_view methodName(std::string_view signature) {
  constexpr std::string_view kBeforeNoName = " :<(";  // As in "std::function<void (int)>" and "(anonymous namespace)".
  size_t end = signature.find('(', 1);
  while (end != std::string_view::npos && kBeforeNoName.find(signature[end - 1]) != std::string_view::npos) {
    end = signature.find('(', end + 1);
  }
  signature = signature.substr(0, end);
  return signature.substr(signature.find_last_of(" :*&") + 1);
}

/// An object's address as log lines show it.
struct LoggedObject {
  const void* address;
};
std::string ToLogString(const LoggedObject& object);

}  // namespace rtcimp

#endif  // WYL_LOG_LOG_H_
