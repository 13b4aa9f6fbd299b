#ifndef WYL_LOG_LOGSINK_H_
#define WYL_LOG_LOGSINK_H_

#include <string>
#include <string_view>

#include "rtc_base/logging.h"

namespace rtcimp {

/// A receiver of finished log lines, newline included. `writeLine` runs on the thread that logs, one call at a time; it
/// must neither log nor wait.
class LogSink : public rtc::LogSink {
 public:
  virtual void writeLine(const std::string& line) = 0;

 protected:
  /// What the media engine repeats all the time is left out above verbose lines, and with warnings as the lowest also
  /// those that it has in calls that go well.
  void attach(rtc::LoggingSeverity lowest);

  /// No call of `writeLine` is running or starts after this returns.
  void detach();

 private:
  using rtc::LogSink::OnLogMessage;
  void OnLogMessage(const rtc::LogLineRef& line) final;
  void OnLogMessage(const std::string& line) final { writeLine(line); }

  rtc::LoggingSeverity lowest_ = rtc::LS_VERBOSE;
};

/// The text with "***" in place of passwords and keys.
std::string withoutSecrets(std::string text);

/// Reads the words that switch parts of the line head on ("tstamp", "realtstamp", "thread"), and "debug", which sends
/// lines to standard error, too.
void configureLogLines(const std::string& params);

/// The first level word of blank-separated `params`; without one, errors only.
rtc::LoggingSeverity parseLogLevel(std::string_view params);

}  // namespace rtcimp

#endif  // WYL_LOG_LOGSINK_H_
