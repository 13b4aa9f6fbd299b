#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMRESOURCEMANAGER_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMRESOURCEMANAGER_H_

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "api/function_view.h"
#include "wyl/wylbase/peerconnection/mediaid.h"
#include "wyl/wylbase/peerconnection/streamlabelfactory.h"
#include "wyl/wylbase/peerconnection/streamresource.h"

namespace rtcimp {

/// The media of one room. Belongs to "SDKThread".
///
/// When the media connection is lost for good, `SaveRecoverStreamResources` keeps what there was of others, until each
/// media has come back or was given up.
class StreamResourceManager {
 public:
  using Resources = std::map<MediaId, std::shared_ptr<StreamResource>>;
  using MediaIds = std::vector<MediaId>;

  /// In the place of what was there under its id.
  void AddStreamResource(std::shared_ptr<StreamResource> resource);

  std::shared_ptr<StreamResource> GetStreamResource(const MediaId& id) const;  ///< Null when there is none.
  std::shared_ptr<StreamResource> GetStreamResourceByStreamName(const std::string& name) const;
  Resources GetLocalPubedResources() const;

  // As the questions to a resource; false for an unknown media.
  bool IsLocal(const MediaId& id) const { return ask(id, &StreamResource::isLocal); }
  bool IsRemote(const MediaId& id) const { return ask(id, &StreamResource::isRemote); }
  bool IsPreview(const MediaId& id) const { return ask(id, &StreamResource::isPreview); }
  bool IsPubed(const MediaId& id) const { return ask(id, &StreamResource::isPubed); }
  bool IsSubed(const MediaId& id) const { return ask(id, &StreamResource::isSubed); }
  bool IsUnpublishing(const MediaId& id) const { return ask(id, &StreamResource::isUnpublishing); }

  /// The first audio of the user; an empty id when there is none.
  MediaId GetByUserId(const std::string& userId) const;
  std::optional<MediaId> GetMediaIdByTrackLabel(const std::string& label) const {
    return labels_.GetMediaIdByLabel(label);
  }

  /// Finds the resource under another id from now on; its own `mediaId` stays.
  void UpdateStreamResource(const MediaId& from, const MediaId& to);
  /// Ends the capture of a local video, too, unless somebody else needs it.
  void RemoveStreamResource(const MediaId& id);
  /// Removes the first audio of the user with its track label and its SSRC.
  void RemoveStreamResourceByUid(const std::string& userId);

  /// The media is no longer published. A subscribed one stays until it is unsubscribed.
  void UnpubStreamResource(const MediaId& id);
  /// The media is no longer subscribed. One that is published stays, to be subscribed again.
  void UnsubStreamResource(const MediaId& id);

  void SaveRecoverStreamResources();
  bool HasRecoverStreamResource() const { return !recoverable_.empty(); }
  std::shared_ptr<StreamResource> GetRecoverStreamResource(const MediaId& id) const;
  void RemoveRecoverStreamResource(const MediaId& id);
  void ClearRecoverStreamResource(const std::string& userId);
  /// The remote media that have not come back, by kind. They are given up with this.
  std::map<MediaType, MediaIds> GetRecoverResourceIds();

  // Lists of one kind, or of all. What is kept for recovery comes last, so that a remote media can be there twice.
  MediaIds GetLocalPublishResourcesIds(MediaType kind) const;
  MediaIds GetRemoteSubedResourcesIds(std::optional<MediaType> kind = std::nullopt) const;
  MediaIds GetRemoteResourcesIds(std::optional<MediaType> kind = std::nullopt) const;

  void AddSsrc(uint32_t ssrc, const MediaId& id) { mediaIdOfSsrc_[ssrc] = id; }
  void RemoveSsrc(uint32_t ssrc) { mediaIdOfSsrc_.erase(ssrc); }
  std::optional<MediaId> GetMediaIdBySsrc(uint32_t ssrc) const;
  uint32_t GetSsrcByMediaId(const MediaId& id) const;  ///< 0 when there is none.

  /// Mutes what is heard of a user. Answers whether there was anything to mute; the wish is remembered anyway.
  bool SetUserAudioMute(const std::string& userId, bool mute);
  bool IsUserAudioMute(const std::string& userId) const { return mutedUsers_.count(userId) != 0; }

 private:
  bool ask(const MediaId& id, bool (StreamResource::*question)() const) const;
  MediaIds list(std::optional<MediaType> kind, rtc::FunctionView<bool(const StreamResource&)> condition) const;

  Resources resources_;
  Resources recoverable_;
  IDFactory labels_;
  std::map<uint32_t, MediaId> mediaIdOfSsrc_;
  std::set<std::string> mutedUsers_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMRESOURCEMANAGER_H_
