#include "wyl/wylbase/peerconnection/description/sdp.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "absl/algorithm/container.h"
#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "api/rtp_parameters.h"
#include "media/base/media_constants.h"
#include "pc/media_session.h"
#include "pc/session_description.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/log/log.h"
#include "wyl/wylcommon/values/codecfacts.h"

namespace rtcimp {
namespace {

using cricket::StreamParams;
using qelv::wyl::VideoCodec;
using webrtc::RtpExtension;
using webrtc::SessionDescriptionInterface;

// Forward error correction as the kit's servers know it, and the media engine's own, whose place it takes.
constexpr char kRepair[] = "rsfec";
constexpr char kInnerRepair[] = "flexfec-03";

/// By payload type, of all offers so far.
struct CodecNames {
  webrtc::Mutex lock;
  std::map<int, std::string> names RTC_GUARDED_BY(lock);
};

CodecNames& codecNames() {
  static auto& names = *new CodecNames;
  return names;
}

void learnPayloadTypes(const std::vector<cricket::VideoCodec>& codecs, std::map<int, std::string>& names) {
  for (const cricket::VideoCodec& codec : codecs) names[codec.id] = codec.name;
  for (const VideoCodec codec : kVideoCodecs) {
    const auto first = absl::c_find_if(names, [&](const auto& entry) { return entry.second == factsOf(codec).name; });
    setPayloadType(codec, first == names.end() ? 0 : first->first);
  }
}

/// Null when the kit has no such codec.
const VideoCodec* findVideoCodec(const std::string& name) {
  const auto* const found =
      absl::c_find_if(kVideoCodecs, [&](VideoCodec codec) { return factsOf(codec).name == name; });
  return found != std::end(kVideoCodecs) ? found : nullptr;
}

bool isMedia(const cricket::VideoCodec& codec) { return findVideoCodec(codec.name) != nullptr; }
bool isMediaOrRepair(const cricket::VideoCodec& codec) { return isMedia(codec) || codec.name == kInnerRepair; }

void keepCodecs(cricket::VideoContentDescription& video, bool (*isKept)(const cricket::VideoCodec&)) {
  std::vector<cricket::VideoCodec> codecs;
  absl::c_copy_if(video.codecs(), std::back_inserter(codecs), isKept);
  video.set_codecs(codecs);
}

template <typename Codec>
auto findCodec(std::vector<Codec>& codecs, const std::string& name) {
  return absl::c_find_if(codecs, [&](const Codec& codec) { return absl::EqualsIgnoreCase(codec.name, name); });
}

}  // namespace

AnswerTemplate makeAnswerTemplate(const std::string& offer) {
  const auto description = webrtc::CreateSessionDescription(webrtc::SdpType::kOffer, offer);
  if (!description) return {};
  for (cricket::ContentInfo& content : description->description()->contents()) {
    content.media_description()->set_direction(webrtc::RtpTransceiverDirection::kSendRecv);
  }
  setHeaderExtensionIds(*description);
  setPayloadTypeOfH265(*description);

  AnswerTemplate result;
  if (auto* const video = cricket::GetFirstVideoContentDescription(description->description())) {
    {
      webrtc::MutexLock lock(&codecNames().lock);
      learnPayloadTypes(video->codecs(), codecNames().names);
    }
    keepCodecs(*video, isMediaOrRepair);
    result.videoCodecs = " ";
    for (const cricket::VideoCodec& codec : video->codecs()) {
      const std::string name = codec.name == kInnerRepair ? kRepair : absl::AsciiStrToLower(codec.name);
      absl::StrAppend(&result.videoCodecs, name, ":", codec.id, ",");
    }
  }
  description->ToString(&result.sdp);
  return result;
}

std::string removeUnsupportedVideoCodecs(const std::string& sdp) {
  const auto description = webrtc::CreateSessionDescription(webrtc::SdpType::kOffer, sdp);
  auto* const video = description ? cricket::GetFirstVideoContentDescription(description->description()) : nullptr;
  if (!video) return sdp;
  keepCodecs(*video, isMedia);
  std::string result;
  description->ToString(&result);
  return result;
}

std::string disableCandidate(std::string sdp) {
  size_t start = 0;
  while ((start = sdp.find("a=candidate:", start)) != std::string::npos) {
    const size_t end = sdp.find('\n', start);
    if (end == std::string::npos) break;
    sdp.erase(start, end + 1 - start);
  }
  return sdp;
}

VideoCodec getVideoCodecByPayload(int32_t payloadType) {
  constexpr int32_t kAlwaysH264 = 107;
  if (payloadType == kAlwaysH264) return VideoCodec::h264;

  webrtc::MutexLock lock(&codecNames().lock);
  const auto name = codecNames().names.find(payloadType);
  const VideoCodec* const codec = name != codecNames().names.end() ? findVideoCodec(name->second) : nullptr;
  if (codec) return *codec;
  WYL_LOG(WARNING) << "Unknow payload using. payloadType = " << payloadType;
  return VideoCodec::vp8;
}

void setHeaderExtensionIds(SessionDescriptionInterface& description) {
  static constexpr struct {
    const char* uri;
    int id;
  } kKnown[] = {
      {RtpExtension::kAudioLevelUri, 1},
      {RtpExtension::kTimestampOffsetUri, 2},
      {RtpExtension::kAbsSendTimeUri, 3},
      {RtpExtension::kVideoRotationUri, 4},
      {RtpExtension::kTransportSequenceNumberUri, 5},
      {RtpExtension::kPlayoutDelayUri, 6},
      {RtpExtension::kVideoContentTypeUri, 7},
  };
  for (cricket::ContentInfo& content : description.description()->contents()) {
    std::vector<RtpExtension> extensions;
    for (const auto& known : kKnown) {
      const auto& offered = content.media_description()->rtp_header_extensions();
      if (absl::c_any_of(offered, [&](const RtpExtension& extension) { return extension.uri == known.uri; })) {
        extensions.emplace_back(known.uri, known.id);
      }
    }
    content.media_description()->set_rtp_header_extensions(extensions);
  }
}

void setPayloadTypeOfH265(SessionDescriptionInterface& description) {
  constexpr int kPayloadType = factsOf(VideoCodec::h265).usualPayloadType;
  auto* const video = cricket::GetFirstVideoContentDescription(description.description());
  if (!video) return;
  std::vector<cricket::VideoCodec> codecs = video->codecs();
  const auto h265 = findCodec(codecs, cricket::kH265CodecName);
  const bool isTaken =
      absl::c_any_of(codecs, [](const cricket::VideoCodec& codec) { return codec.id == kPayloadType; });
  if (h265 == codecs.end() || isTaken) return;
  for (cricket::VideoCodec& codec : codecs) {
    int repeated = 0;
    const bool repeatsH265 =
        codec.GetParam(cricket::kCodecParamAssociatedPayloadType, &repeated) && repeated == h265->id;
    if (repeatsH265) codec.SetParam(cricket::kCodecParamAssociatedPayloadType, kPayloadType);
  }
  h265->id = kPayloadType;
  video->set_codecs(codecs);
}

VideoBitRates calcInitVideoKbps(int32_t width, int32_t height) {
  constexpr double kHd = 1280;
  const double side = std::sqrt(static_cast<double>(width) * height);
  double rate = std::log10(side * side) * side / std::pow(std::log10(side), 2) / 10;
  if (width > kHd) rate *= std::sqrt(width / kHd);
  const auto kbps = static_cast<uint32_t>(rate * 8);
  return {.start = 2 * kbps, .max = 4 * kbps, .min = 2 * kbps};
}

void preferredVideoCodec(SessionDescriptionInterface& description, const std::string& name,
                         const VideoBitRates& rates) {
  auto* const video = cricket::GetFirstVideoContentDescription(description.description());
  if (!video) return;
  std::vector<cricket::VideoCodec> codecs = video->codecs();
  const auto preferred = findCodec(codecs, name);
  if (preferred == codecs.end()) return;
  std::iter_swap(codecs.begin(), preferred);

  const std::pair<const char*, uint32_t> parameters[] = {{cricket::kCodecParamStartBitrate, rates.start},
                                                         {cricket::kCodecParamMaxBitrate, rates.max},
                                                         {cricket::kCodecParamMinBitrate, rates.min}};
  for (const auto& [parameter, rate] : parameters) {
    if (rate != 0) codecs.front().SetParam(parameter, static_cast<int>(rate));
  }
  video->set_codecs(codecs);
}

void preferredAudioCodec(SessionDescriptionInterface& description, const std::string& name) {
  auto* const audio = cricket::GetFirstAudioContentDescription(description.description());
  if (!audio) return;
  std::vector<cricket::AudioCodec> codecs = audio->codecs();
  const auto preferred = findCodec(codecs, name);
  if (preferred == codecs.begin() || preferred == codecs.end()) return;
  if (preferred->name == cricket::kOpusCodecName) preferred->SetParam(cricket::kCodecParamStereo, 1);
  std::iter_swap(codecs.begin(), preferred);
  audio->set_codecs(codecs);
}

int32_t getSimulcastLayerCount(int32_t width, int32_t height) {
  const int64_t pixels = int64_t{width} * height;
  return pixels >= 960 * 540 ? 3 : pixels >= 224000 ? 2 : 1;
}

void setVideoSimulcastLayers(SessionDescriptionInterface& description, const std::string& trackId, int32_t count) {
  constexpr uint32_t kDistance = 2000;  // Between the SSRCs of neighbouring layers.
  auto* const video = cricket::GetFirstVideoContentDescription(description.description());
  StreamParams* const stream = video ? cricket::GetStreamByIds(video->mutable_streams(), trackId) : nullptr;
  if (!stream || count <= 1 || stream->has_ssrc_group(cricket::kSimSsrcGroupSemantics)) return;
  const uint32_t first = stream->first_ssrc();
  uint32_t repeats;
  if (!stream->GetFidSsrc(first, &repeats)) return;

  cricket::SsrcGroup layers(cricket::kSimSsrcGroupSemantics, {first});
  const uint32_t end = kDistance * count;
  for (uint32_t distance = kDistance; distance < end; distance += kDistance) layers.ssrcs.push_back(first + distance);
  stream->ssrc_groups.push_back(layers);  // Here, because the lines of all clients have this order.
  for (uint32_t distance = kDistance; distance < end; distance += kDistance) {
    stream->add_ssrc(first + distance);
    stream->AddFidSsrc(first + distance, repeats + distance);
  }
}

}  // namespace rtcimp
