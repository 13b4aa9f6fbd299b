#include "wyl/wylcommon/offered/trackids.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "wyl/wylcommon/text/textsplit.h"

namespace rtcimp {
namespace {

/// What stands behind the next `start` and before the `end` after it; both are cut off the text. Empty without a
/// `start`.
std::string_view cut(std::string_view& text, std::string_view start, char end) {
  const size_t at = text.find(start);
  if (at == std::string_view::npos) return text = {};
  text.remove_prefix(at + start.size());
  const std::string_view found = text.substr(0, text.find(end));
  text.remove_prefix(std::min(text.size(), found.size() + 1));
  return found;
}

void readVideo(std::string_view line, TrackIds& ids) {
  const std::pair<std::string_view, std::string&> streams[] = {
      {"main", ids.main}, {"assista", ids.assistA}, {"assistb", ids.assistB}, {"assistc", ids.assistC}};
  const std::string_view name = cut(line, "t3:", ' ');
  if (cut(line, "tag=", ';') != "video") return;
  for (const auto& [stream, id] : streams) {
    if (stream == name) id = cut(line, "msid=", '\r');
  }
}

void readAudio(std::string_view line, TrackIds& ids) {
  if (ids.audio.empty()) ids.audio = cut(line, " label:", '\r');
}

}  // namespace

TrackIds pareseTrackid(std::string_view modules) {
  constexpr size_t kPrefix = 2;  // "a="
  TrackIds ids;
  bool isVideo = false;
  std::vector<std::string> lines;
  rtcbase::split_tokens(modules, '\n', lines);
  for (const std::string& line : lines) {
    const std::string_view attribute = std::string_view(line).substr(std::min(line.size(), kPrefix));
    if (attribute.starts_with("video")) isVideo = true;
    if (attribute.starts_with("audio")) isVideo = false;
    if (isVideo && attribute.starts_with("t3")) readVideo(attribute, ids);
    if (!isVideo && attribute.starts_with("ssrc")) readAudio(attribute, ids);
  }
  return ids;
}

}  // namespace rtcimp
