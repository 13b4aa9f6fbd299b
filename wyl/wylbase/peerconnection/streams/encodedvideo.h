#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_ENCODEDVIDEO_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_ENCODEDVIDEO_H_

#include <cstdint>
#include <memory>

#include "api/array_view.h"
#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"

namespace rtcimp {

/// Who gets a room's videos as they are sent. For "SDKThread".
class EncodedVideo {
 public:
  struct Picture {
    qelv::wyl::VideoCodec codec;
    uint32_t timestamp;
    bool isKeyFrame;
    uint32_t width, height;
    rtc::ArrayView<const uint8_t> data;
  };

  /// Called by one thread at a time, often one of the media engine, which must not wait.
  class Sink {
   public:
    virtual ~Sink() = default;
    virtual void onPicture(const Picture& picture) = 0;
    /// While it says so, others are asked for one.
    virtual bool needsKeyFrame() const = 0;
  };

  /// May come before the video is published or subscribed, and stays through all connections. Without `decode` nobody
  /// here sees the video, which spares the work.
  virtual void RegisterVideoEncodedCallback(const MediaId& media, const std::shared_ptr<Sink>& sink, bool decode) = 0;
  virtual void UnregisterVideoEncodedCallback(const std::shared_ptr<Sink>& sink) = 0;

 protected:
  ~EncodedVideo() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_ENCODEDVIDEO_H_
