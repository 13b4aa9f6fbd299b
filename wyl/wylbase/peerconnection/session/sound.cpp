#include "wyl/wylbase/peerconnection/session/sound.h"

#include "wyl/resultcode.h"
#include "wyl/wylbase/peerconnection/session/localtracks.h"
#include "wyl/wylbase/peerconnection/tracks/trackfactory.h"

namespace rtcimp {

Sound::Sound(const SessionContext& session)
    : session_(session),
      monitor_([session](const std::string& trackId) { return session.resources.GetMediaIdByTrackId(trackId); },
               [session](const AudioLevelMonitor::Levels& levels) {
                 if (session.sinks.audio) session.sinks.audio->onAudioLevelMonitorNotify(levels);
               }) {}

int Sound::muteMedia(const MediaId& media, bool mute) {
  const Resource resource = session_.resources.GetStreamResource(media);
  if (!resource) return WYL_Error_Not_Found;
  if (resource->isLocal()) {
    resource->setTracksMuted(mute);
    session_.taps.update();
  } else {
    resource->isMuted = mute;
    session_.resources.ApplyMutes(*resource);
  }
  return WYL_Success;
}

int Sound::enableAudioMonitor(bool enable) {
  if (!session_.connection.engine()) return WYL_Error_Wrong_Status;
  monitor_.audioMonitor(enable);
  return WYL_Success;
}

/// The media engine takes them with a new track.
void Sound::enableAudioOptions() {
  auto isMicrophone = [](const StreamResource& resource) {
    return resource.isLocal() && resource.mediaId.type == MediaType::audio;
  };
  for (const Resource& microphone : session_.resources.List(isMicrophone)) {
    MediaTrack track =
        CreateAudioTrack(session_.resources.NewTrackId(microphone->mediaId, qelv::wyl::StreamType::main));
    if (track) replaceTrack(*microphone, qelv::wyl::StreamType::main, std::move(track));
  }
  session_.taps.update();
}

}  // namespace rtcimp
