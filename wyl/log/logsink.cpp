#include "wyl/log/logsink.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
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

/// Parts of a line that are nobody's business, as begin and end.
using Secrets = std::vector<std::pair<size_t, size_t>>;

/// "Cand[<ten fields>:<password>:<three fields>]", where an address may stand in brackets of its own. `candidate`
/// begins with it and ends before the next one.
void findCandidatePassword(std::string_view candidate, size_t offset, Secrets& secrets) {
  size_t end = candidate.find('[');
  for (int open = 1; open > 0;) {
    end = candidate.find_first_of("[]", end + 1);
    if (end == std::string_view::npos) return;
    open += candidate[end] == '[' ? 1 : -1;
  }
  size_t begin = end;
  for (int field = 0; field < 4; ++field) {
    end = begin;
    begin = candidate.rfind(':', end - 1);
    if (begin == std::string_view::npos) return;
  }
  if (begin + 1 < end) secrets.emplace_back(offset + begin + 1, offset + end);
}

/// The media engine writes whole messages at its chattiest level, with what they carry, and the keys of connections.
/// Some of that comes from others and can be long: each character is looked at a few times, no more.
Secrets findSecrets(std::string_view text) {
  static constexpr struct {
    std::string_view name, end;
  } kNamed[] = {{"Authorization: ", "\r\n"}, {"a=ice-pwd:", "\r\n"}, {" pwd: ", " \r\n"}, {"password_=", " ,\r\n"}};
  Secrets secrets;
  for (const auto& [name, ends] : kNamed) {
    for (size_t found = 0; (found = text.find(name, found)) != std::string_view::npos;) {
      const size_t begin = found + name.size();
      found = std::min(text.find_first_of(ends, begin), text.size());
      secrets.emplace_back(begin, found);
    }
  }
  for (size_t found = text.find("Cand["); found != std::string_view::npos;) {
    const size_t next = text.find("Cand[", found + 1);
    findCandidatePassword(text.substr(found, next - found), found, secrets);
    found = next;
  }
  return secrets;
}

bool isControl(unsigned char byte) { return (byte < ' ' && byte != '\t') || byte == 0x7f; }

/// Names in a message come from others, who might write lines that look like the kit's: those begin without a blank. Or
/// they might have the terminal of who reads the log hide some.
std::string asOneEntry(std::string text) {
  const auto control = std::ranges::find_if(text, isControl);
  if (text.end() - control <= 1) return text;  // Lines end with one.
  std::string entry;
  entry.reserve(text.size() + 64);
  for (size_t i = 0; i < text.size(); ++i) {
    if (entry.ends_with('\n')) entry += "  ";
    const bool isLineEnd = text[i] == '\n' || text.compare(i, 2, "\r\n") == 0;
    entry += isControl(text[i]) && !isLineEnd ? ' ' : text[i];
  }
  return entry;
}

/// The media engine would write there without hiding anything.
class StandardError : public LogSink {
  void writeLine(const std::string& line) override { std::fputs(line.c_str(), stderr); }
};

/// What the media engine says in calls that go well: again and again, or as if something were wrong.
bool isUsual(const rtc::LogLineRef& line, rtc::LoggingSeverity lowest) {
  static constexpr const char* kRepeated[] = {
      "Checking average QP ",
      "Multiple playout delays set.",  // Lips wait for a voice that has a delay of its own.
      "Packet received on SSRC: ",
      "Removing resolution down-scaling setting.",
      "Scaling up resolution, max pixels: ",
  };
  static constexpr const char* kWarnings[] = {
      "Blocking ",  // How often threads have waited for others. Only with the engine's assertions.
      "Config is invalid: min_bitrate_bps=-1; max_bitrate_bps=-1",
      "Elapsed time (",                                        // When something is sent after a pause.
      "Failed to get icc profile",                             // Of a screen that has none.
      "Failed to send packet, matching RTP module not found",  // It was still to go out when its video ended.
      "No protected media SSRC supplied.",
      "PeerConnection constructed with legacy SDP semantics!",
      "RED codec red is missing an associated payload type.",
      "RTX SSRCs configured but there's no configured RTX payload type.",
      "Using FrameBuffer3",
      "WRVMC::SetOutputVolume => (WARNING: no receive stream",  // For the voice of somebody who has left.
      "start bitrate smaller than min bitrate",                 // On a link that carries next to nothing.
  };
  const auto begins = [&](const char* text) { return absl::StartsWith(line.message(), text); };
  if (lowest >= rtc::LS_INFO && std::ranges::any_of(kRepeated, begins)) return true;
  if (lowest < rtc::LS_WARNING) return false;
  // A packet that comes twice cannot be unprotected the second time. With a wrong key, the count goes on.
  const bool isRepeatedPacket = begins("Failed to unprotect ") && absl::StrContains(line.message(), " count: 0\n");
  return isRepeatedPacket || std::ranges::any_of(kWarnings, begins);
}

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

std::string withoutSecrets(std::string text) {
  Secrets secrets = findSecrets(text);
  if (secrets.empty()) return text;
  std::sort(secrets.begin(), secrets.end());
  std::string harmless;
  size_t copied = 0;
  for (const auto& [begin, end] : secrets) {
    if (begin >= copied) harmless.append(text, copied, begin - copied).append("***");
    copied = std::max(copied, end);
  }
  return harmless.append(text, copied);
}

void LogSink::attach(rtc::LoggingSeverity lowest) {
  lowest_ = lowest;
  changeSinks([&] { rtc::LogMessage::AddLogToStream(this, lowest); });
}

void LogSink::detach() {
  changeSinks([&] { rtc::LogMessage::RemoveLogToStream(this); });
}

void LogSink::OnLogMessage(const rtc::LogLineRef& line) {
  if (isUsual(line, lowest_)) return;
  rtc::StringBuilder text;
  if (headShowsWallClock) {
    text << localTimeWithMillis("%m-%d %H:%M:%S") << " ";
  } else if (line.timestamp().IsFinite()) {
    text << elapsed(line.timestamp());
  }
  if (line.thread_id()) text << "[" << *line.thread_id() << "] ";
  text << "(" << line.filename() << ":" << line.line() << "): " << line.message();
  writeLine(asOneEntry(withoutSecrets(text.Release())));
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
