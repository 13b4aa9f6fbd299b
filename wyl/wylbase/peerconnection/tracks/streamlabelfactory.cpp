#include "wyl/wylbase/peerconnection/tracks/streamlabelfactory.h"

#include "wyl/wylcommon/text/enumtext.h"

namespace rtcimp {

std::string makeTrackLabel(const MediaId& id, qelv::wyl::StreamType type) {
  const bool namesUser = id.deviceId.find(id.userId) != std::string::npos;
  return (namesUser ? "" : id.userId) + id.deviceId + enumText(type, {"_main", "_ass1", "_ass2"}, "");
}

std::string makeAudioLabel(const MediaId& id) { return id.deviceId; }

}  // namespace rtcimp
