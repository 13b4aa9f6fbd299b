#ifndef WYL_LIVEINFO_H_
#define WYL_LIVEINFO_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

enum class LiveStatus : int32_t { created = 0, living = 1, stopped = 2, removed = 3, exception = 4 };
enum class RecordStatus : int32_t { created = 0, recording = 1, available = 2, removed = 3, exception = 4 };
enum class RecordAudioType : int32_t { none = 0, user_single = 1, user_all = 2 };
enum class RecordVideoType : int32_t { none = 0, main = 1, ass1 = 2, ass2 = 3 };
enum class MediaFileType : int32_t { mp4 = 0, webm = 1 };

/// A live stream that the service makes from a room.
struct WYL_API LiveInfo {
  std::string id;
  std::string name;
  std::string roomId;
  RecordAudioType audioType = RecordAudioType::none;
  RecordVideoType videoType = RecordVideoType::none;
  std::string publishUrl;
  std::string creatorId;
  LiveStatus status = LiveStatus::created;
  std::string rtmpUrl;
  std::string hlsUrl;
  std::string flvUrl;
};

WYL_API std::string toString(LiveStatus status);
WYL_API std::string toString(RecordStatus status);
WYL_API std::string toString(RecordAudioType type);
WYL_API std::string toString(RecordVideoType type);
WYL_API std::string toString(MediaFileType type);
WYL_API std::string toString(const LiveInfo& live);

}  // namespace qelv::wyl

#endif  // WYL_LIVEINFO_H_
