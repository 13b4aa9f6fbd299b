#include "wyl/liveinfo.h"

#include "wyl/wylcommon/text/enumtext.h"

namespace qelv::wyl {

std::string toString(LiveStatus status) {
  return rtcimp::enumText(status, {"created", "living", "stopped", "removed", "exception"}, "err");
}

std::string toString(RecordStatus status) {
  return rtcimp::enumText(status, {"created", "recording", "availble", "removed", "exception"}, "err");
}

std::string toString(RecordAudioType type) {
  return rtcimp::enumText(type, {"none", "user_single", "user_all"}, "err");
}

std::string toString(RecordVideoType type) { return rtcimp::enumText(type, {"none", "main", "ass1", "ass2"}, "err"); }

std::string toString(MediaFileType type) { return rtcimp::enumText(type, {"mp4", "webm"}, "err"); }

std::string toString(const LiveInfo& live) {
  return "Live: [" + live.id + ", " + live.name + ", " + toString(live.status) + ", " + toString(live.audioType) +
         ", " + toString(live.videoType) + ", " + live.publishUrl + ", " + live.rtmpUrl + " , " + live.hlsUrl + " , " +
         live.flvUrl + ", from: " + live.creatorId + ", " + live.roomId + "]";
}

}  // namespace qelv::wyl
