#include "wyl/report/logreports.h"

#include <algorithm>
#include <string_view>

#include "absl/strings/ascii.h"
#include "wyl/log/logsink.h"

namespace rtcimp {
namespace {

constexpr size_t kLongestText = 16 << 10;

/// Where the name ends, in whatever letters it is written.
size_t endOf(std::string_view name, const std::string& text, size_t from) {
  const auto isSame = [](unsigned char letter, char small) { return absl::ascii_tolower(letter) == small; };
  const auto found = std::search(text.begin() + from, text.end(), name.begin(), name.end(), isSame);
  return found == text.end() ? std::string::npos : found - text.begin() + name.size();
}

/// Applications write as they like: what looks like the value of a secret goes, too.
std::string withoutValues(std::string text) {
  for (const std::string_view name : {"token", "password", "pwd", "secret", "key", "digest"}) {
    for (size_t found = endOf(name, text, 0); found != std::string::npos; found = endOf(name, text, found)) {
      const size_t start = text.find_first_not_of("\"' ", found);
      if (start == std::string::npos || (text[start] != '=' && text[start] != ':')) continue;
      const size_t value = std::min(text.find_first_not_of("\"' ", start + 1), text.size());
      text.replace(value, std::min(text.find_first_of("\"' &,;)\r\n", value), text.size()) - value, "***");
      found = value;
    }
  }
  return text;
}

}  // namespace

void LogReports::add(const std::string& text, int level, int64_t time) {
  if (level < settings_.lowestLevel) return;
  auto report = reportOf<statistic_log_pdu::StatisticLogDataInfo>(reporter_);
  statistic_log_pdu::StatisticLogInfo& line = *report.add_log_infos();
  line.set_timestamp(time * 1000);
  line.set_log_level(level);
  line.set_log_content(withoutValues(withoutSecrets(text.substr(0, kLongestText))));
  if (!settings_.isAtOnce || !line_.sendKept() || !line_.send(report)) line_.keep(report);
}

}  // namespace rtcimp
