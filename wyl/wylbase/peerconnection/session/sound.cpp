#include "wyl/wylbase/peerconnection/session/sound.h"

#include "wyl/resultcode.h"
#include "wyl/wylbase/peerconnection/session/localtracks.h"
#include "wyl/wylbase/peerconnection/tracks/trackfactory.h"

namespace rtcimp {

Sound::Sound(const SessionParts& parts)
    : parts_(parts),
      monitor_([parts](const std::string& trackId) { return parts.resources.GetMediaIdByTrackId(trackId); },
               [parts](const AudioLevelMonitor::Levels& levels) {
                 if (parts.sinks.audio) parts.sinks.audio->onAudioLevelMonitorNotify(levels);
               }) {}

int Sound::muteMedia(const MediaId& media, bool mute) {
  const Resource resource = parts_.resources.GetStreamResource(media);
  if (!resource) return WYL_Error_Not_Found;
  if (resource->isLocal()) {
    resource->setTracksMuted(mute);
    parts_.taps.update();
  } else {
    resource->isMuted = mute;
    parts_.resources.ApplyMutes(*resource);
  }
  return WYL_Success;
}

int Sound::enableAudioMonitor(bool enable) {
  if (!parts_.connection.engine()) return WYL_Error_Wrong_Status;
  monitor_.audioMonitor(enable);
  return WYL_Success;
}

/// The media engine takes them with a new track.
void Sound::enableAudioOptions() {
  auto isMicrophone = [](const StreamResource& resource) {
    return resource.isLocal() && resource.mediaId.type == MediaType::audio;
  };
  for (const Resource& microphone : parts_.resources.List(isMicrophone)) {
    MediaTrack track = CreateAudioTrack(parts_.resources.NewTrackId(microphone->mediaId, qelv::wyl::StreamType::main));
    if (track) replaceTrack(*microphone, qelv::wyl::StreamType::main, std::move(track));
  }
  parts_.taps.update();
}

}  // namespace rtcimp
