#ifndef OBJC_VIDEO_NATIVEADAPTER_H_
#define OBJC_VIDEO_NATIVEADAPTER_H_

#include "objc/platform/strong.h"
#include "objc/platform/weak.h"
#include "wyl/ivideorender.h"
#include "wyl/objc/wylvideorenderer.h"

@class WYLVideoRendererAdapter;

/// Hands the pictures of a video to a renderer, which it keeps alive.
class RTCVideoRendererNativeAdapter : public qelv::wyl::IVideoRender {
 public:
  explicit RTCVideoRendererNativeAdapter(id<WYLVideoRenderer> renderer) : renderer_(renderer) {}
  ~RTCVideoRendererNativeAdapter() override;

  int SetSize(int width, int height) override;
  int RenderFrame(const qelv::wyl::IVideoFrame* frame) override;

 private:
  CGSize lastSize_ = NSZeroSize;
  platform::Strong<id<WYLVideoRenderer>> renderer_;
};

namespace rtcapi {

/// The same for the renderer of its owner, for as long as that lives.
class RTCVideoRendererNativeAdapter final : public qelv::wyl::IVideoRender {
 public:
  explicit RTCVideoRendererNativeAdapter(WYLVideoRendererAdapter* owner) : owner_(owner) {}
  ~RTCVideoRendererNativeAdapter() override { notifyDestroy(); }

  int SetSize(int width, int height) override;
  int RenderFrame(const qelv::wyl::IVideoFrame* frame) override;

 private:
  const platform::Weak<WYLVideoRendererAdapter*> owner_;
  CGSize lastSize_ = NSZeroSize;
};

}  // namespace rtcapi

#endif  // OBJC_VIDEO_NATIVEADAPTER_H_
