#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_TAPPEDVIDEO_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_TAPPEDVIDEO_H_

#include <map>
#include <memory>
#include <vector>

#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/peerconnection/session/mediaconnection.h"
#include "wyl/wylbase/peerconnection/session/streamresourcemanager.h"
#include "wyl/wylbase/peerconnection/streams/encodedvideo.h"

namespace rtcimp {

/// Connects those who want encoded videos with the tracks that there are at the moment.
class TappedVideo final : public EncodedVideo {
 public:
  TappedVideo(const StreamResourceManager& resources, const MediaConnection& connection);
  ~TappedVideo();

  void RegisterVideoEncodedCallback(const MediaId& media, const std::shared_ptr<Sink>& sink, bool decode) override;
  void UnregisterVideoEncodedCallback(const std::shared_ptr<Sink>& sink) override;

  /// For the session: a video has come or gone.
  void update();

 private:
  class Tap;
  struct Wish {
    MediaId media;
    std::shared_ptr<Sink> sink;
    bool decode;
  };

  /// Here a tap sits. It stays until the sender or the track ends: the media engine cannot do without a tap that it has
  /// had.
  using Place = rtc::scoped_refptr<rtc::RefCountInterface>;
  static Place placeOf(const StreamResource& video);
  rtc::scoped_refptr<Tap> tapOf(const StreamResource& video);
  void askForKeyFrames();

  const StreamResourceManager& resources_;
  const MediaConnection& connection_;
  std::vector<Wish> wishes_;
  std::map<Place, rtc::scoped_refptr<Tap>> taps_;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_TAPPEDVIDEO_H_
