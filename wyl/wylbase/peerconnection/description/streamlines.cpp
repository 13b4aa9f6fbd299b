#include "wyl/wylbase/peerconnection/description/streamlines.h"

#include <cstdint>
#include <vector>

#include "absl/algorithm/container.h"
#include "absl/strings/str_cat.h"
#include "api/jsep.h"
#include "pc/session_description.h"
#include "wyl/wylcommon/text/textsplit.h"

namespace rtcimp {
namespace {

/// The media engine gives up the whole connection when it cannot add a stream.
bool isReceivable(const cricket::StreamParams& stream, cricket::MediaType type) {
  if (type == cricket::MEDIA_TYPE_AUDIO) return stream.ssrcs.size() == 1;

  std::vector<uint32_t> sent;
  std::vector<uint32_t> sentAgain;  // On request, after a loss.
  stream.GetPrimarySsrcs(&sent);
  stream.GetFidSsrcs(sent, &sentAgain);
  const bool isComplete = sentAgain.empty() || sentAgain.size() == sent.size();
  return isComplete && absl::c_all_of(sentAgain, [&](uint32_t ssrc) { return stream.has_ssrc(ssrc); });
}

/// The media engine reads no names with blanks, and receivers have others for the stream.
std::string asOneWord(std::string name) {
  absl::c_replace(name, ' ', '_');
  return name;
}

}  // namespace

bool isLoggable(const cricket::StreamParams& stream) {
  constexpr size_t kMost = 1000;
  constexpr size_t kNumber = 11;
  size_t size = stream.id.size() + stream.first_stream_id().size() + stream.cname.size();
  size += stream.ssrcs.size() * kNumber;
  for (const cricket::SsrcGroup& group : stream.ssrc_groups) {
    size += 24 + group.semantics.size() + group.ssrcs.size() * kNumber;
  }
  return size < kMost;
}

std::string writeStreamLines(const cricket::StreamParams& stream) {
  std::string lines;
  for (const cricket::SsrcGroup& group : stream.ssrc_groups) {
    if (group.ssrcs.empty()) continue;
    absl::StrAppend(&lines, "a=ssrc-group:", group.semantics);
    for (const uint32_t ssrc : group.ssrcs) absl::StrAppend(&lines, " ", ssrc);
    lines += "\r\n";
  }
  const std::string streamId = asOneWord(stream.first_stream_id()), trackId = asOneWord(stream.id);
  for (const uint32_t ssrc : stream.ssrcs) {
    const std::string start = absl::StrCat("a=ssrc:", ssrc, " ");
    absl::StrAppend(&lines, start, "cname:", stream.cname, "\r\n");
    absl::StrAppend(&lines, start, "msid:", streamId, " ", trackId, "\r\n");
    absl::StrAppend(&lines, start, "mslabel:", streamId, "\r\n");
    absl::StrAppend(&lines, start, "label:", trackId, "\r\n");
  }
  return lines;
}

absl::optional<cricket::StreamParams> readStreamLines(std::string_view lines, cricket::MediaType type) {
  // The media engine reads such lines only as a part of a whole description.
  std::string sdp = "v=0\r\no=- 0 0 IN IP4 0.0.0.0\r\ns=-\r\nt=0 0\r\nm=video 9 RTP/SAVPF 0\r\n";
  std::vector<std::string> all;
  rtcbase::split_tokens(lines, '\n', all);
  for (const std::string& line : all) {
    if (line.starts_with('m')) break;
    if (line.starts_with("a=ssrc")) absl::StrAppend(&sdp, line, "\n");
  }
  const auto description = webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, sdp);
  if (!description) return absl::nullopt;
  const auto& streams = description->description()->contents().front().media_description()->streams();
  if (streams.size() != 1) return absl::nullopt;

  const cricket::StreamParams& stream = streams.front();
  const bool isNamed = lines.find(stream.id) != std::string_view::npos;  // Otherwise the media engine made up a name.
  return isNamed && isReceivable(stream, type) && isLoggable(stream) ? absl::make_optional(stream) : absl::nullopt;
}

}  // namespace rtcimp
