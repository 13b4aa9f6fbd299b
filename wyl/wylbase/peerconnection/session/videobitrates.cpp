#include "wyl/wylbase/peerconnection/session/videobitrates.h"

#include <algorithm>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/wylbase/peerconnection/description/sdp.h"

namespace rtcimp {
namespace {

void limit(webrtc::RtpSenderInterface& sender, int max) {
  webrtc::RtpParameters parameters = sender.GetParameters();
  const webrtc::RtpParameters before = parameters;
  for (webrtc::RtpEncodingParameters& encoding : parameters.encodings) encoding.max_bitrate_bps = max;
  if (parameters == before) return;
  const webrtc::RTCError error = sender.SetParameters(parameters);
  if (!error.ok()) WYL_LOG(WARNING) << "maxBitrate = " << max << ",error = " << error.message();
}

}  // namespace

int VideoBitrates::set(const std::string& deviceId, Limits limits) {
  constexpr int kUsualGap = 8000;
  if (limits.max <= 0 || limits.min < 0) return WYL_Error_Invalid_Arg;
  if (limits.min >= limits.max) limits.min = limits.max > kUsualGap ? limits.max - kUsualGap : limits.max / 2;
  WYL_LOG_OF(this, INFO) << "id:min:max=" << deviceId << "," << limits.min << "," << limits.max;
  limits_[deviceId] = limits;
  return WYL_Success;
}

VideoBitrates::Limits VideoBitrates::get(const std::string& deviceId) const {
  const auto found = limits_.find(deviceId);
  return found == limits_.end() ? initial_ : found->second;
}

void VideoBitrates::setInitialSize(uint32_t width, uint32_t height) {
  const VideoBitRates rates = calcInitVideoKbps(static_cast<int32_t>(width), static_cast<int32_t>(height));
  initial_ = {.min = static_cast<int>(rates.min) * 1000, .max = static_cast<int>(rates.max) * 1000};
}

void VideoBitrates::apply(webrtc::PeerConnectionInterface& connection, const std::vector<Resource>& sent) {
  int64_t total = 0;
  bool areAllLimited = true;
  for (const Resource& resource : sent) {
    if (resource->mediaId.type == MediaType::audio) continue;
    const auto limits = limits_.find(resource->mediaId.deviceId);
    if (limits == limits_.end()) {
      areAllLimited = false;
    } else {
      total += limits->second.max;
      if (resource->tracks[0].sender) limit(*resource->tracks[0].sender, limits->second.max);
    }
  }
  const int max = areAllLimited ? static_cast<int>(std::min<int64_t>(total, INT32_MAX)) : 0;
  if (std::exchange(total_, max) == max) return;
  webrtc::BitrateSettings settings;
  if (max != 0) settings.max_bitrate_bps = max;
  const webrtc::RTCError error = connection.SetBitrate(settings);
  WYL_LOG_OF(this, INFO) << "totalMaxBitrate = " << max << ",result = " << error.ok();
}

}  // namespace rtcimp
