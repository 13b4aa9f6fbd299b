#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_STREAMS_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_STREAMS_H_

#include "wyl/wylbase/peerconnection/streams/audiocallbacks.h"
#include "wyl/wylbase/peerconnection/streams/connectionsinks.h"
#include "wyl/wylbase/peerconnection/streams/encodedvideo.h"
#include "wyl/wylbase/peerconnection/streams/localvideo.h"
#include "wyl/wylbase/peerconnection/streams/publications.h"
#include "wyl/wylbase/peerconnection/streams/renders.h"
#include "wyl/wylbase/peerconnection/streams/soundcontrol.h"
#include "wyl/wylbase/peerconnection/streams/subscriptions.h"

namespace rtcimp {

/// All media of a room, as its modules see them: by role, so that each module depends on what it uses, and its tests
/// fake no more than that. For "SDKThread".
class Streams {
 public:
  virtual Publications& publications() = 0;
  virtual Subscriptions& subscriptions() = 0;
  virtual LocalVideo& localVideo() = 0;
  virtual Renders& renders() = 0;
  virtual SoundControl& sound() = 0;
  virtual AudioCallbacks& audioCallbacks() = 0;
  virtual EncodedVideo& encodedVideo() = 0;

  // Who hears of which media, through all stays in the room; the last one counts, null for nobody.
  virtual void setAudioSink(ConnectionAudioSink* sink) = 0;
  virtual void setVideoSink(ConnectionVideoSink* sink) = 0;
  virtual void setScreenSink(ConnectionScreenSink* sink) = 0;

 protected:
  ~Streams() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_STREAMS_H_
