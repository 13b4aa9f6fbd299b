/*
 * Builds track labels from a user id, a device id and a stream type, and keeps one map that leads
 * from a label back to its media. The functions that make a label enter it in the map in the same
 * step, while a remote label is entered just as it was passed in. A label that is entered twice
 * leads to the media of the later call.
 */
#include "wyl/wylbase/peerconnection/streamlabelfactory.h"

#include <algorithm>

#include "wyl/log/log.h"
#include "wyl/wylcommon/enumtext.h"

namespace rtcimp {

using qelv::wyl::StreamType;

std::optional<std::string> TrackLabels::getSingle() const {
  std::optional<std::string> single;
  for (const std::string& label : {main, assist1, assist2}) {
    if (label.empty()) continue;
    // A second label that is not empty ends the search: "a", "" and "b" give nothing, "", "b" and
    // "" give "b".
    if (single) return std::nullopt;
    single = label;
  }
  return single;
}

std::string IDFactory::makeTrackLabel(const MediaId& id, StreamType type) {
  // The user id is put in front only when the device id does not contain it: user "u1" with device
  // "cam" starts as "u1cam", with device "u1_cam" it stays "u1_cam". The suffix of the stream
  // follows.
  const bool namesUser = id.deviceId.find(id.userId) != std::string::npos;
  const std::string label =
      (namesUser ? "" : id.userId) + id.deviceId + enumText(type, {"_main", "_ass1", "_ass2"}, "");
  mediaIds_[label] = id;
  return label;
}

std::string IDFactory::makeAudioLabel(const MediaId& id) {
  mediaIds_[id.deviceId] = id;
  return id.deviceId;
}

TrackLabels IDFactory::makeTrackLabels(const MediaId& id, const qelv::wyl::PublishVideoOptions& options) {
  TrackLabels labels;
  labels.main = makeTrackLabel(id, StreamType::main);
  if (options.hasAssist1()) labels.assist1 = makeTrackLabel(id, StreamType::assist1);
  if (options.hasAssist2()) labels.assist2 = makeTrackLabel(id, StreamType::assist2);
  return labels;
}

void IDFactory::SetRemoteTrackLabel(const MediaId& id, const std::string& label) {
  WYL_LOG_OF(this, INFO) << "streamLabel = " << label << ",userId = " << id.userId << ",deviceId = " << id.deviceId;
  mediaIds_[label] = id;
}

std::optional<MediaId> IDFactory::GetMediaIdByLabel(const std::string& label) const {
  const auto found = mediaIds_.find(label);
  // An empty label finds nothing, even if a media was entered under one.
  if (label.empty() || found == mediaIds_.end()) return std::nullopt;
  return found->second;
}

void IDFactory::RemoveMediaIdfromUid(const std::string& userId) {
  WYL_LOG_OF(this, INFO) << "uid = " << userId;
  const auto found = std::find_if(mediaIds_.begin(), mediaIds_.end(), [&userId](const auto& entry) {
    return entry.second.userId == userId && entry.second.type == MediaType::audio;
  });
  // One entry goes with each call, the first in the order of the labels. Videos of the user keep
  // theirs.
  if (found != mediaIds_.end()) mediaIds_.erase(found);
}

}  // namespace rtcimp
