#import "objc/video/nativeadapter.h"

#import "objc/platform/rtcvideoframe.h"
#import "wyl/objc/wylvideorendereradapter.h"

using qelv::wyl::IVideoFrame;

namespace {

void setSize(id<WYLVideoRenderer> renderer, CGSize& lastSize, CGSize size) {
  lastSize = size;
  [renderer setSize:size];
}

void render(id<WYLVideoRenderer> renderer, CGSize& lastSize, const IVideoFrame& frame) {
  const bool isUpright = frame.rotation() % 180 == 0;
  const CGSize size = isUpright ? CGSizeMake(frame.width(), frame.height()) : CGSizeMake(frame.height(), frame.width());
  if (!CGSizeEqualToSize(size, lastSize)) setSize(renderer, lastSize, size);
  if (RTCVideoFrame* const picture = platform::toRTCVideoFrame(frame)) [renderer renderFrame:picture];
}

}  // namespace

RTCVideoRendererNativeAdapter::~RTCVideoRendererNativeAdapter() {
  notifyDestroy();
  @autoreleasepool {
    renderer_ = {};
  }
}

int RTCVideoRendererNativeAdapter::SetSize(int width, int height) {
  @autoreleasepool {
    setSize(renderer_.get(), lastSize_, CGSizeMake(width, height));
  }
  return WYL_Success;
}

int RTCVideoRendererNativeAdapter::RenderFrame(const IVideoFrame* frame) {
  @autoreleasepool {
    render(renderer_.get(), lastSize_, *frame);
  }
  return WYL_Success;
}

namespace rtcapi {

int RTCVideoRendererNativeAdapter::SetSize(int width, int height) {
  const auto owner = owner_.load();
  @autoreleasepool {
    setSize(owner.get().videoRenderer, lastSize_, CGSizeMake(width, height));
  }
  return WYL_Success;
}

int RTCVideoRendererNativeAdapter::RenderFrame(const IVideoFrame* frame) {
  const auto owner = owner_.load();
  @autoreleasepool {
    if (owner) render(owner.get().videoRenderer, lastSize_, *frame);
  }
  return WYL_Success;
}

}  // namespace rtcapi
