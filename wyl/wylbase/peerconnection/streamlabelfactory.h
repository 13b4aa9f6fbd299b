#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMLABELFACTORY_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMLABELFACTORY_H_

#include <map>
#include <optional>
#include <string>

#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/mediaid.h"

namespace rtcimp {

/// The track ids of one publication; empty where there is no such stream.
struct TrackLabels {
  std::string main, assist1, assist2;

  bool contains(const std::string& label) const { return label == assist1 || label == assist2 || label == main; }
  bool hasAny() const { return !(main.empty() && assist1.empty() && assist2.empty()); }
  bool hasSingle() const { return getSingle().has_value(); }
  /// The label, when there is exactly one.
  std::optional<std::string> getSingle() const;
};

/// Gives local tracks their ids, and knows of every track in a room whose media it carries. Belongs to "SDKThread".
class IDFactory {
 public:
  std::string makeTrackLabel(const MediaId& id, qelv::wyl::StreamType type);
  std::string makeAudioLabel(const MediaId& id);
  TrackLabels makeTrackLabels(const MediaId& id, const qelv::wyl::PublishVideoOptions& options);

  /// Remote tracks are called what the room says.
  void SetRemoteTrackLabel(const MediaId& id, const std::string& label);

  std::optional<MediaId> GetMediaIdByLabel(const std::string& label) const;

  /// Forgets the first audio track of the user.
  void RemoveMediaIdfromUid(const std::string& userId);

 private:
  std::map<std::string, MediaId> mediaIds_;  // By label.
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMLABELFACTORY_H_
