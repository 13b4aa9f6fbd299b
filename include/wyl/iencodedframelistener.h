#ifndef WYL_IENCODEDFRAMELISTENER_H_
#define WYL_IENCODEDFRAMELISTENER_H_

#include <cstdint>

#include "wyl/export.h"
#include "wyl/videooption.h"

namespace qelv::wyl {

/// Receives a video as it is sent: to record it, or to pass it on. See `IMVideo::registerEncodedFrameListener`.
class WYL_API IEncodedFrameListener {
 public:
  virtual ~IEncodedFrameListener() = default;

  /// Called on "SignalThread", one call at a time and in the order of the pictures. May call the kit; must not block:
  /// who is late loses pictures up to the next key frame.
  ///
  /// `timestamp` counts 90000 a second, and begins anywhere. `data` is gone after the call. H.264 and H.265 come
  /// with start codes, as in a file. Once anything has come, a key frame was the first.
  virtual void onEncodedFrame(VideoCodec codec, uint32_t timestamp, bool isKeyFrame, uint32_t width, uint32_t height,
                              const uint8_t* data, int length) = 0;
};

}  // namespace qelv::wyl

#endif  // WYL_IENCODEDFRAMELISTENER_H_
