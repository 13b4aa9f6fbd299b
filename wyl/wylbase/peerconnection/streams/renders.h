#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_RENDERS_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_RENDERS_H_

#include "wyl/wylbase/peerconnection/streams/mediaid.h"

namespace qelv::wyl {
class IVideoRender;
}

namespace rtcimp {

/// Which video is shown where. For "SDKThread".
class Renders {
 public:
  /// May come before the media has any pictures. A render shows one media at a time, a media has any number of renders.
  [[nodiscard]] virtual int AttachRender(const MediaId& media, qelv::wyl::IVideoRender* render) = 0;
  /// All that show it. 1011 when there is none.
  virtual int DetachRender(const MediaId& media) = 0;
  virtual void DetachRender(qelv::wyl::IVideoRender* render) = 0;
  /// The first that shows it, or null.
  virtual qelv::wyl::IVideoRender* getRender(const MediaId& media) const = 0;

 protected:
  ~Renders() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_RENDERS_H_
