#ifndef TESTS_SUPPORT_LOGGEDLINES_H_
#define TESTS_SUPPORT_LOGGEDLINES_H_

#include <algorithm>
#include <string>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "wyl/log/logsink.h"

namespace wyltest {

/// Collects what is logged while it lives.
class LoggedLines : public rtcimp::LogSink {
 public:
  explicit LoggedLines(rtc::LoggingSeverity lowest = rtc::LS_VERBOSE) { attach(lowest); }
  ~LoggedLines() override { detach(); }

  void writeLine(const std::string& line) override {
    webrtc::MutexLock lock(&lock_);
    lines_.push_back(line);
  }

  /// The lines that hold `text`, oldest first.
  std::vector<std::string> with(const std::string& text) const {
    webrtc::MutexLock lock(&lock_);
    std::vector<std::string> found;
    std::copy_if(lines_.begin(), lines_.end(), std::back_inserter(found),
                 [&](const std::string& line) { return line.find(text) != std::string::npos; });
    return found;
  }

 private:
  mutable webrtc::Mutex lock_;
  std::vector<std::string> lines_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_LOGGEDLINES_H_
