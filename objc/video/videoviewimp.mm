#import "objc/video/videoviewimp.h"

#import <AppKit/AppKit.h>

#include <memory>
#include <utility>

#import "objc/platform/dispatch.h"
#import "objc/platform/embeddedwindow.h"
#import "objc/platform/mainloop.h"
#import "objc/video/nativeadapter.h"
#import "wyl/objc/wylvideoview.h"

namespace wylimp {
namespace {

/// A render whose view is in a window of the application.
class WindowRender final : public RTCVideoRendererNativeAdapter {
 public:
  WindowRender(WYLVideoView* view, std::unique_ptr<platform::EmbeddedWindow> window)
      : RTCVideoRendererNativeAdapter(view), window_(std::move(window)) {}

  ~WindowRender() override {
    notifyDestroy();
    if ([NSThread isMainThread]) return;  // Closes it now.
    dispatch_async(dispatch_get_main_queue(), [window = std::shared_ptr(std::move(window_))] {});
  }

 private:
  std::unique_ptr<platform::EmbeddedWindow> window_;
};

}  // namespace

qelv::wyl::IVideoRender* IVideoViewImp::createRender(void* parent) {
  if (!platform::startMainLoop()) return nullptr;
  @autoreleasepool {
    WYLVideoView* const view = [[[WYLVideoView alloc] initWithFrame:NSZeroRect] autorelease];
    NSColor* const background = [NSColor colorWithDeviceRed:0.14 green:0.62 blue:0.93 alpha:1];
    auto window = platform::EmbeddedWindow::create(reinterpret_cast<uintptr_t>(parent), view, background);
    return window ? new WindowRender(view, std::move(window)) : nullptr;
  }
}

}  // namespace wylimp

qelv::wyl::IVideoView* qelv::wyl::IVideoView::instance() {
  static wylimp::IVideoViewImp instance;
  return &instance;
}
