#ifndef WYL_VIDEO_ENCODEDFRAMEPROXY_H_
#define WYL_VIDEO_ENCODEDFRAMEPROXY_H_

#include <atomic>
#include <memory>

#include "wyl/iencodedframelistener.h"
#include "wyl/wylbase/peerconnection/streams/encodedvideo.h"
#include "wyl/wylcommon/module/moduleinternal.h"

namespace rtcimp {

/// Stands between a thread of the media engine, which must not wait, and a listener of the application, which may take
/// its time.
class EncodedFrameProxy final : public EncodedVideo::Sink,
                                private ModuleWithListener<qelv::wyl::IEncodedFrameListener> {
 public:
  EncodedFrameProxy(qelv::wyl::IEncodedFrameListener* listener, rtc::Thread* workThread, rtc::Thread* signalThread)
      : ModuleWithListener(workThread, signalThread) {
    replaceListener(listener);
  }

  /// As `AudioDataListenerProxy::close`.
  void close() { replaceListener(nullptr); }

  /// Before it is given another video.
  void beginAnew() { needsKeyFrame_ = true; }

  void onPicture(const EncodedVideo::Picture& picture) override;
  bool needsKeyFrame() const override { return needsKeyFrame_; }

 private:
  uint32_t steady(uint32_t timestamp);

  bool needsKeyFrame_ = true;
  uint32_t offset_ = 0, told_ = 0;  // Of time stamps.
  int64_t toldAt_ = 0;
  const std::shared_ptr<std::atomic<int>> posted_ = std::make_shared<std::atomic<int>>(0);
};

}  // namespace rtcimp

#endif  // WYL_VIDEO_ENCODEDFRAMEPROXY_H_
