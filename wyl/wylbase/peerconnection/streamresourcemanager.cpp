/*
 * Keeps the resources of a room by media id, with tables beside them for SSRCs, track labels and
 * muted users. Publication and subscription of a remote media end separately: the first to end
 * leaves the resource in place, the second removes it. Saving for recovery copies the pointers and
 * not the resources, so a change to a resource shows in both maps, while removing it from one map
 * leaves it in the other.
 */
#include "wyl/wylbase/peerconnection/streamresourcemanager.h"

#include <algorithm>
#include <utility>

#include "wyl/log/log.h"
#include "wyl/wylbase/peerconnection/streamfactory.h"

namespace rtcimp {
namespace {

using Resources = StreamResourceManager::Resources;
using MediaIds = StreamResourceManager::MediaIds;

std::shared_ptr<StreamResource> find(const Resources& resources, const MediaId& id) {
  const auto found = resources.find(id);
  return found == resources.end() ? nullptr : found->second;
}

// The predicate refers to `userId` and does not copy it, so it must be used while that string
// exists.
auto isAudioOf(const std::string& userId) {
  return [&userId](const MediaId& id) { return id.userId == userId && id.type == MediaType::audio; };
}

bool isPublishedHere(const StreamResource& resource) { return resource.isLocal() && resource.isPubed(); }

}  // namespace

void StreamResourceManager::AddStreamResource(std::shared_ptr<StreamResource> resource) {
  // The key is the resource's own id, so the pointer must not be null.
  resources_.insert_or_assign(resource->mediaId, resource);
}

std::shared_ptr<StreamResource> StreamResourceManager::GetStreamResource(const MediaId& id) const {
  return find(resources_, id);
}

std::shared_ptr<StreamResource> StreamResourceManager::GetStreamResourceByStreamName(const std::string& name) const {
  for (const auto& [id, resource] : resources_) {
    // A resource without such a stream answers with an empty description, so the name is compared
    // once more to tell a hit from a miss. An empty name matches the first resource.
    if (resource->getMediaStreamByName(name).stream_name() == name) return resource;
  }
  return nullptr;
}

Resources StreamResourceManager::GetLocalPubedResources() const {
  // Works on a copy of the map, so the caller can walk through the result while resources are
  // added or removed here. The resources themselves are shared.
  Resources published = resources_;
  std::erase_if(published, [](const auto& entry) { return !isPublishedHere(*entry.second); });
  return published;
}

bool StreamResourceManager::ask(const MediaId& id, bool (StreamResource::*question)() const) const {
  const auto resource = GetStreamResource(id);
  return resource && (*resource.*question)();
}

MediaId StreamResourceManager::GetByUserId(const std::string& userId) const {
  WYL_LOG_OF(this, INFO) << "get resource by uid=" << userId;
  for (const auto& [id, resource] : resources_) {
    if (isAudioOf(userId)(id)) return id;
  }
  return {};
}

void StreamResourceManager::UpdateStreamResource(const MediaId& from, const MediaId& to) {
  // Taking the entry out first allows a new key without copying the resource, and also works when
  // both ids are equal. A resource that was already under `to` is replaced.
  auto entry = resources_.extract(from);
  if (entry.empty()) {
    WYL_LOG_OF(this, ERROR) << "not found:" << from.toString();
    return;
  }
  WYL_LOG_OF(this, INFO) << "from:" << from.toString() << ",to:" << to.toString();
  resources_.insert_or_assign(to, std::move(entry.mapped()));
}

void StreamResourceManager::RemoveStreamResource(const MediaId& id) {
  // The extracted entry keeps the resource alive until the end of the function, so it can still be
  // asked whether it is local.
  const auto entry = resources_.extract(id);
  if (entry.empty()) return;
  WYL_LOG_OF(this, INFO) << "media=" << id.toString();

  if (id.type != MediaType::audio && entry.mapped()->isLocal()) StopVideoCapture(id.captureDevice());
  // Drops each SSRC of this media, so that a late lookup does not lead to a resource that is gone.
  std::erase_if(mediaIdOfSsrc_, [&id](const auto& ssrc) { return ssrc.second.isSameMedia(id); });
}

void StreamResourceManager::RemoveStreamResourceByUid(const std::string& userId) {
  WYL_LOG_OF(this, INFO) << "remove resource by uid=" << userId;
  // The label, the SSRC and the resource are searched for separately; if one is missing, the
  // others are still removed.
  labels_.RemoveMediaIdfromUid(userId);

  const auto ssrc = std::find_if(mediaIdOfSsrc_.begin(), mediaIdOfSsrc_.end(),
                                 [&](const auto& entry) { return isAudioOf(userId)(entry.second); });
  if (ssrc != mediaIdOfSsrc_.end()) mediaIdOfSsrc_.erase(ssrc);

  const auto resource = std::find_if(resources_.begin(), resources_.end(),
                                     [&](const auto& entry) { return isAudioOf(userId)(entry.first); });
  if (resource != resources_.end()) resources_.erase(resource);
}

void StreamResourceManager::UnpubStreamResource(const MediaId& id) {
  const auto resource = GetStreamResource(id);
  if (!resource) {
    WYL_LOG_OF(this, WARNING) << "not found a pubed stream resource." << id.toString();
    return;
  }
  // Only the flag is cleared here, because the subscription still uses the resource.
  // `UnsubStreamResource` then finds it unpublished and removes it.
  if (resource->isRemote() && resource->isSubed()) {
    resource->setRemotePublished(false);
    return;
  }
  resource->setUnpublishing(false);
  // A local media that is only in preview is not published and stays, with its capture running.
  // For a published local video the removal ends the capture too.
  if (resource->isPubed()) RemoveStreamResource(id);
}

void StreamResourceManager::UnsubStreamResource(const MediaId& id) {
  const auto resource = GetStreamResource(id);
  if (!resource) {
    WYL_LOG_OF(this, WARNING) << "not found a subed stream resource." << id.toString();
    return;
  }
  // The track is looked up by the subscribed name, so this has to come before the name is cleared.
  if (MediaTrack* track = resource->getTrackByName(resource->subedStreamName)) track->track = nullptr;
  resource->subedStreamName.clear();
  resource->resetStatus();
  // With the status reset, what counts is whether the owner still publishes the media. If so, the
  // resource stays without the track and can be subscribed again.
  if (!resource->isPubed()) RemoveStreamResource(id);
}

void StreamResourceManager::SaveRecoverStreamResources() {
  // Replaces what was left from an earlier save. The current resources stay where they are.
  recoverable_ = resources_;
  std::erase_if(recoverable_, [](const auto& entry) { return entry.second->isLocal(); });
}

std::shared_ptr<StreamResource> StreamResourceManager::GetRecoverStreamResource(const MediaId& id) const {
  return find(recoverable_, id);
}

void StreamResourceManager::RemoveRecoverStreamResource(const MediaId& id) {
  WYL_LOG_OF(this, INFO) << "mediaId=" << id.toString();
  recoverable_.erase(id);
}

void StreamResourceManager::ClearRecoverStreamResource(const std::string& userId) {
  WYL_LOG_OF(this, INFO) << "uid=" << userId;
  // Takes all kinds of media of the user, not just the first audio.
  std::erase_if(recoverable_, [&userId](const auto& entry) { return entry.first.userId == userId; });
}

std::map<MediaType, MediaIds> StreamResourceManager::GetRecoverResourceIds() {
  std::map<MediaType, MediaIds> ids;
  // The member is already empty while the loop runs over the old content, so a second call returns
  // nothing. Two videos and one audio give two keys, with two ids and one; a kind without media
  // has no key.
  for (const auto& [id, resource] : std::exchange(recoverable_, {})) ids[resource->kind()].push_back(id);
  return ids;
}

MediaIds StreamResourceManager::list(std::optional<MediaType> kind,
                                     rtc::FunctionView<bool(const StreamResource&)> condition) const {
  MediaIds ids;
  for (const Resources* resources : {&resources_, &recoverable_}) {
    for (const auto& [id, resource] : *resources) {
      // The kind comes from the room's description and not from the type in the id. A remote media
      // that is in both maps has its id listed twice.
      if ((!kind || resource->kind() == *kind) && condition(*resource)) ids.push_back(id);
    }
  }
  return ids;
}

MediaIds StreamResourceManager::GetLocalPublishResourcesIds(MediaType kind) const {
  // Local media are left out when saving for recovery, so no id comes twice here.
  return list(kind, isPublishedHere);
}

MediaIds StreamResourceManager::GetRemoteSubedResourcesIds(std::optional<MediaType> kind) const {
  return list(kind, [](const StreamResource& resource) { return resource.isRemote() && resource.isSubed(); });
}

MediaIds StreamResourceManager::GetRemoteResourcesIds(std::optional<MediaType> kind) const {
  return list(kind, [](const StreamResource& resource) { return resource.isRemote(); });
}

std::optional<MediaId> StreamResourceManager::GetMediaIdBySsrc(uint32_t ssrc) const {
  const auto found = mediaIdOfSsrc_.find(ssrc);
  if (found == mediaIdOfSsrc_.end()) return std::nullopt;
  return found->second;
}

uint32_t StreamResourceManager::GetSsrcByMediaId(const MediaId& id) const {
  for (const auto& [ssrc, media] : mediaIdOfSsrc_) {
    // With several SSRCs for one media, the lowest is returned, as the map is ordered by them.
    if (media.isSameMedia(id)) return ssrc;
  }
  return 0;
}

bool StreamResourceManager::SetUserAudioMute(const std::string& userId, bool mute) {
  // The wish is stored before the search, so `IsUserAudioMute` knows of it even when the user has
  // no audio yet.
  if (mute) {
    mutedUsers_.insert(userId);
  } else {
    mutedUsers_.erase(userId);
  }

  bool found = false;
  for (const Resources* resources : {&resources_, &recoverable_}) {
    for (const auto& [id, resource] : *resources) {
      if (!isAudioOf(userId)(id)) continue;
      // A resource that is in both maps is set twice to the same value, which does no harm.
      resource->setTracksMuted(mute);
      // An audio resource counts as found even when it has no track to mute yet.
      found = true;
    }
  }
  return found;
}

}  // namespace rtcimp
