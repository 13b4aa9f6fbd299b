#include "wyl/log/logsink.h"

#include <cinttypes>
#include <cstdio>

#include "rtc_base/strings/string_builder.h"
#include "rtc_base/synchronization/mutex.h"
#include "wyl/log/localtime.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

std::atomic<bool> headShowsWallClock{false};

/// Serialises changes of the sinks with the threshold that follows from them.
webrtc::Mutex& thresholdLock() {
  static auto& lock = *new webrtc::Mutex;
  return lock;
}

template <typename Change>
void changeSinks(Change change) {
  webrtc::MutexLock lock(&thresholdLock());
  change();
  lowestLoggedSeverity = rtc::LogMessage::GetMinLogSeverity();
}

/// The media engine would log to standard error from the start.
[[maybe_unused]] const bool silentAtLoad = [] {
  changeSinks([] { rtc::LogMessage::LogToDebug(rtc::LS_NONE); });
  return true;
}();

/// "Cand[<ten fields>:<password>:<three fields>]", where an address may stand in brackets of its own.
void hidePassword(std::string& text, size_t candidate) {
  size_t end = text.find('[', candidate);
  for (int open = 1; open > 0;) {
    end = text.find_first_of("[]", end + 1);
    if (end == std::string::npos) return;
    open += text[end] == '[' ? 1 : -1;
  }
  for (int field = 0; field < 3; ++field) end = text.rfind(':', end - 1);
  const size_t start = text.rfind(':', end - 1) + 1;
  if (candidate < start && start < end) text.replace(start, end - start, "***");
}

/// The media engine writes whole messages at its chattiest level, with what they carry, and the keys of connections.
std::string withoutSecrets(std::string text) {
  static constexpr struct {
    std::string_view name, end;
  } kSecrets[] = {{"Authorization: ", "\r\n"}, {"a=ice-pwd:", "\r\n"}, {" pwd: ", " \r\n"}, {"password_=", " ,\r\n"}};
  for (const auto& secret : kSecrets) {
    for (size_t found = 0; (found = text.find(secret.name, found)) != std::string::npos;) {
      found += secret.name.size();
      text.replace(found, text.find_first_of(secret.end, found) - found, "***");
    }
  }
  for (size_t found = 0; (found = text.find("Cand[", found)) != std::string::npos; ++found) hidePassword(text, found);
  return text;
}

/// The media engine would write there without hiding anything.
class StandardError : public LogSink {
  void writeLine(const std::string& line) override { std::fputs(line.c_str(), stderr); }
};

std::string elapsed(webrtc::Timestamp sinceFirstLine) {
  char text[64];
  snprintf(text, sizeof(text), "[%03" PRId64 ":%03" PRId64 "] ", sinceFirstLine.ms() / 1000,
           sinceFirstLine.ms() % 1000);
  return text;
}

}  // namespace

std::atomic<int> lowestLoggedSeverity{rtc::LS_NONE};

std::string ToLogString(const LoggedObject& object) {
  char text[32];
  snprintf(text, sizeof(text), "%p", object.address);
  return text;
}

void LogSink::attach(rtc::LoggingSeverity lowest) {
  changeSinks([&] { rtc::LogMessage::AddLogToStream(this, lowest); });
}

void LogSink::detach() {
  changeSinks([&] { rtc::LogMessage::RemoveLogToStream(this); });
}

void LogSink::OnLogMessage(const rtc::LogLineRef& line) {
  rtc::StringBuilder text;
  if (headShowsWallClock) {
    text << localTimeWithMillis("%m-%d %H:%M:%S") << " ";
  } else if (line.timestamp().IsFinite()) {
    text << elapsed(line.timestamp());
  }
  if (line.thread_id()) text << "[" << *line.thread_id() << "] ";
  text << "(" << line.filename() << ":" << line.line() << "): " << line.message();
  writeLine(withoutSecrets(text.Release()));
}

void configureLogLines(const std::string& params) {
  const auto has = [&](const char* word) { return params.find(word) != std::string::npos; };
  if (has("realtstamp")) headShowsWallClock = true;
  changeSinks([&] {
    static auto& standardError = *new StandardError;
    if (has("tstamp")) rtc::LogMessage::LogTimestamps();
    if (has("thread")) rtc::LogMessage::LogThreads();
    if (!has("debug")) return;
    rtc::LogMessage::RemoveLogToStream(&standardError);
    rtc::LogMessage::AddLogToStream(&standardError, parseLogLevel(params));
  });
}

rtc::LoggingSeverity parseLogLevel(std::string_view params) {
  static constexpr struct {
    std::string_view word;
    rtc::LoggingSeverity severity;
  } kLevels[] = {
      {"sensitive", rtc::LS_VERBOSE}, {"verbose", rtc::LS_VERBOSE}, {"info", rtc::LS_INFO},
      {"warning", rtc::LS_WARNING},   {"error", rtc::LS_ERROR},
  };
  while (!params.empty()) {
    const std::string_view word = params.substr(0, params.find(' '));
    for (const auto& level : kLevels) {
      if (word == level.word) return level.severity;
    }
    params.remove_prefix(std::min(word.size() + 1, params.size()));
  }
  return rtc::LS_ERROR;
}

}  // namespace rtcimp
