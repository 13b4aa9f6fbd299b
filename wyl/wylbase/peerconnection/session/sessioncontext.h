#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_SESSIONCONTEXT_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_SESSIONCONTEXT_H_

#include <memory>

#include "wyl/videorender/rendermanager.h"
#include "wyl/wylbase/peerconnection/session/mediaconnection.h"
#include "wyl/wylbase/peerconnection/session/mediarequests.h"
#include "wyl/wylbase/peerconnection/session/mediasinks.h"
#include "wyl/wylbase/peerconnection/session/streamresourcemanager.h"
#include "wyl/wylbase/peerconnection/session/tappedsound.h"
#include "wyl/wylbase/peerconnection/session/tappedvideo.h"
#include "wyl/wylbase/peerconnection/statistics/streamsessionstats.h"

namespace rtcimp {

/// What the application gets beside pictures to show and sound to play.
struct MediaTaps {
  /// To be called whenever a media has come, gone, or was muted.
  void update() {
    sound.update();
    video.update();
  }

  TappedSound sound;
  TappedVideo video;
};

/// What the roles of a stream session work with.
struct SessionContext {
  RoomServices& room;
  MediaConnection& connection;
  StreamResourceManager& resources;
  MediaRequests& requests;
  RenderManager& renders;
  MediaTaps& taps;
  StreamSessionStats& stats;
  const MediaSinks& sinks;
};

using Resource = std::shared_ptr<StreamResource>;

/// Renders show the first track of a video.
inline void showVideo(const SessionContext& session, const StreamResource& resource) {
  const auto track = resource.getFirstTrack();
  if (!track || resource.mediaId.type == MediaType::audio) return;
  session.renders.NodifyVideoOn(resource.mediaId, rtc::scoped_refptr<webrtc::VideoTrackInterface>(
                                                      static_cast<webrtc::VideoTrackInterface*>(track.get())));
}

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_SESSIONCONTEXT_H_
