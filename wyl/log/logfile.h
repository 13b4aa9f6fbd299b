#ifndef WYL_LOG_LOGFILE_H_
#define WYL_LOG_LOGFILE_H_

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/log/logsink.h"

namespace rtcimp {

/// The process's one log file. The kit never rotates or trims it; when others move or delete it, a new one begins
/// within a second. While the disk is full, lines are lost, and standard error says so once.
class LogFile : public LogSink {
 public:
  /// Configures logging from blank-separated words: a level ("verbose", "info", "warning", "error"; errors only without
  /// one), "append" to continue an existing file, "realtstamp" for the time of day. An empty `filename` leaves an open
  /// file as it is. False when the file cannot be opened; the earlier one is closed then, too.
  static bool SetLogParams(const std::string& params, const std::string& filename);

  void writeLine(const std::string& line) override;

 private:
  struct Closer {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };

  bool Open(const std::string& filename, const std::string& params);
  bool begin();

  webrtc::Mutex lock_;  // Serialises Open.

  // Of `writeLine`; of `Open` while the sink is detached.
  std::string path_;
  std::unique_ptr<std::FILE, Closer> file_;
  int64_t lookedAt_ = 0;   // Whether it is still in its place.
  bool isCutOff_ = false;  // In the middle of a line, for want of room.
};

}  // namespace rtcimp

#endif  // WYL_LOG_LOGFILE_H_
