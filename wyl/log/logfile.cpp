#include "wyl/log/logfile.h"

#include <sys/stat.h>

#include <cerrno>
#include <utility>

namespace rtcimp {

bool LogFile::SetLogParams(const std::string& params, const std::string& filename) {
  configureLogLines(params + " file tstamp thread");
  if (filename.empty()) return true;
  static auto& logFile = *new LogFile;  // Lines may still come while the process ends.
  return logFile.Open(filename, params);
}

bool LogFile::Open(const std::string& filename, const std::string& params) {
  webrtc::MutexLock lock(&lock_);
  detach();
  file_.reset();

  const size_t folderLength = filename.find_last_of("/\\") + 1;
  if (folderLength > 0) mkdir(filename.substr(0, folderLength).c_str(), 0777);  // Opening tells whether it is there.

  const bool append = params.find("append") != std::string::npos;
  isCutOff_ = false;
  file_.reset(std::fopen(filename.c_str(), append ? "abe" : "wbe"));
  if (!file_) {
    std::fprintf(stderr, "error:create %s failed!!! error=%d\n", filename.c_str(), errno);
    return false;
  }
  std::setvbuf(file_.get(), nullptr, _IONBF, 0);  // A line is in the file even when the process dies right after it.
  attach(parseLogLevel(params));
  return true;
}

void LogFile::writeLine(const std::string& line) {
  const std::string text = isCutOff_ ? "\n" + line : line;
  const bool wasCutOff = std::exchange(isCutOff_, std::fwrite(text.data(), 1, text.size(), file_.get()) < text.size());
  if (isCutOff_ && !wasCutOff) std::fprintf(stderr, "error:write log failed!!! error=%d\n", errno);
}

}  // namespace rtcimp
