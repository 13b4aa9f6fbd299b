// An application of AppKit that shows whoever comes: with_objc -service <address>. AppKit takes other arguments for
// documents to open. The test builds it, and does not run it: it needs a display.
#import <AppKit/AppKit.h>
#import <wyl/objc/wylvideorendereradapter.h>
#import <wyl/objc/wylvideoview.h>
#include <wyl/wyl.h>

using namespace qelv::wyl;

struct Call : IWYLEngine::IListener, IMVideo::IListener {
  void onInitResult(int) override {
    IRoom* const room = IRoom::obtain("lobby");
    video = IMVideo::getVideo(room);
    video->setListener(this);
    room->join({.userId = "watcher"}, "");
  }
  void onPublishCameraNotify(const Camera& camera) override {
    @autoreleasepool {
      WYLVideoRendererAdapter* const adapter = [[WYLVideoRendererAdapter alloc] initWithRenderer:view
                                                                                        deviceId:@(camera.id.c_str())
                                                                                        isScreen:NO];
      video->attachRender(camera.id, static_cast<IVideoRender*>(adapter.nativeVideoRenderer));
      video->subscribe(camera.id);
    }
  }
  WYLVideoView* view = nil;
  IMVideo* video = nullptr;
};

int main() {
  @autoreleasepool {
    [NSApplication sharedApplication];
    const NSRect place = NSMakeRect(0, 0, 640, 360);
    NSWindow* const window = [[NSWindow alloc] initWithContentRect:place
                                                         styleMask:NSTitledWindowMask
                                                           backing:NSBackingStoreBuffered
                                                             defer:NO];
    Call call;
    call.view = [[WYLVideoView alloc] initWithFrame:place];
    [window setContentView:call.view];
    [window orderFront:nil];
    NSString* const service = [[NSUserDefaults standardUserDefaults] stringForKey:@"service"];
    IWYLEngine::Instance()->init(&call, [service UTF8String], "demo", "demo-secret");
    [NSApp run];
  }
}
