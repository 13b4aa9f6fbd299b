#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_MEDIASINKS_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_MEDIASINKS_H_

#include <string>

#include "wyl/wylbase/peerconnection/streams/connectionsinks.h"

namespace rtcimp {

/// Tells what became of a media to the sink for its kind. Without one, nobody hears of it. For "SDKThread".
class MediaSinks {
 public:
  ConnectionAudioSink* audio = nullptr;
  ConnectionVideoSink* video = nullptr;
  ConnectionScreenSink* screen = nullptr;

  void onPublish(const MediaId& media, int result) const;
  void onUnpublish(const MediaId& media, int result) const;
  void onSubscription(const MediaId& media, int result) const;
  void onUnSubscription(const MediaId& media, int result) const;

  void onPublishNotify(const MediaId& media, const qelv::wyl::PublishVideoOptions& options) const;
  void onUnpublishNotify(const MediaId& media) const;

 private:
  template <typename Sink>
  using Result = void (Sink::*)(int, const std::string&, const std::string&);
  void tell(const MediaId& media, int result, Result<ConnectionAudioSink> toAudio, Result<ConnectionVideoSink> toVideo,
            Result<ConnectionScreenSink> toScreen) const;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_MEDIASINKS_H_
