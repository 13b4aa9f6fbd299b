#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_MEDIAID_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_MEDIAID_H_

#include <cstdint>
#include <string>

#include "wyl/videooption.h"

namespace rtcimp {

/// The room's messages number these differently: see `fromPduMediaType`.
enum class MediaType : int32_t { unknown = 0, audio = 1, video = 2, screen = 3 };

/// Names one media of a room: a microphone, camera, screen or input of this client, or what another user publishes.
///
/// Only `userId` and `deviceId` tell media apart, as keys, too. The rest is what their owner wants to be remembered.
struct MediaId {
  std::string userId;        ///< Whose media it is.
  std::string deviceId;      ///< The device as the room knows it.
  std::string realDeviceId;  ///< The system's own id of the device; empty when it is `deviceId`.
  MediaType type = MediaType::unknown;
  int32_t keepAlivetime = 0;  ///< Milliseconds; the room gets it with the publication.
  bool isself = false;

  /// The device to capture from.
  const std::string& captureDevice() const { return realDeviceId.empty() ? deviceId : realDeviceId; }

  bool isSameMedia(const MediaId& other) const { return userId == other.userId && deviceId == other.deviceId; }

  /// For log lines.
  std::string toString() const;
};

bool operator<(const MediaId& a, const MediaId& b);

/// One of the streams in which a media is sent.
struct StreamId {
  MediaId media;
  qelv::wyl::StreamType type = qelv::wyl::StreamType::main;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_MEDIAID_H_
