#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_LOCALVIDEO_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_LOCALVIDEO_H_

#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"
#include "wyl/wylbase/peerconnection/streams/publications.h"

namespace qelv::wyl {
class IVideoRender;
}

namespace rtcimp {

/// The own cameras and screens, published or only looked at. For "SDKThread"; everything happens during the call.
class LocalVideo {
 public:
  /// Shows a video without publishing it. `render` may be null. 1011 when the device cannot be opened.
  [[nodiscard]] virtual int previewMedia(const MediaId& media, qelv::wyl::IVideoRender* render,
                                         const qelv::wyl::PublishVideoOptions& options,
                                         const VideoInput& input = {}) = 0;
  [[nodiscard]] virtual int unpreviewMedia(const MediaId& media) = 0;
  virtual bool isPreviewing(const MediaId& media) const = 0;

  /// Goes on with another camera, or another input, in the same stream. Who watches it sees no interruption.
  [[nodiscard]] virtual int switchLocalMedia(const MediaId& from, const MediaId& to, const VideoInput& input = {}) = 0;

  /// The size and rate of one stream; with `changeCapture`, what is captured follows.
  [[nodiscard]] virtual int changeVideoQuality(const MediaId& media, qelv::wyl::StreamType stream, bool changeCapture,
                                               const qelv::wyl::CameraCapability& capability) = 0;
  /// False for encoded input, which nobody here can scale. True for a media that is not known.
  virtual bool isChangeCaptureQuality(const MediaId& media) const = 0;
  [[nodiscard]] virtual int getCapturedCapability(const MediaId& media, qelv::wyl::CameraCapability* capability) = 0;
  [[nodiscard]] virtual int setMirror(const MediaId& media, bool mirror) = 0;

 protected:
  ~LocalVideo() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_LOCALVIDEO_H_
