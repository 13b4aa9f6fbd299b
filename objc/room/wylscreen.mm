#import "wyl/objc/wylscreen.h"

#import <AppKit/NSScreen.h>

#include <vector>

#include "objc/platform/mainloop.h"
#include "objc/room/calls.h"
#import "objc/room/module.h"
#import "objc/room/renderers.h"
#include "objc/values/copier.h"
#include "wyl/iwylengine.h"

using platform::Weak;
using qelv::wyl::DeviceStatus;
using qelv::wyl::IMScreen;
using qelv::wyl::IVideoRender;
using qelv::wyl::IWYLEngine;
using qelv::wyl::ScreenWindow;
using qelv::wyl::StreamType;
using values::toCpp;
using values::toObjC;
using wylimp::attachRenderer;
using wylimp::call;
using wylimp::detachRenderer;
using wylimp::detachRenderers;
using wylimp::RenderCall;
using wylimp::withId;

namespace wylimp {

class WYLScreenObserver final : public platform::Observer<WYLScreen*, id<WYLScreenDelegate>>,
                                public IMScreen::IListener {
 public:
  using Observer::Observer;

  void onScreenStatusNotify(DeviceStatus status, const std::string& deviceId) override {
    tell(@selector(onScreenStatusNotify:deviceId:),
         [=](auto delegate) { [delegate onScreenStatusNotify:int(status) deviceId:toObjC(deviceId)]; });
  }
  void onScreenDataNotify(int level, const std::string& description, const std::string& deviceId) override {
    tell(@selector(onScreenDataNotify:description:deviceId:), [=](auto delegate) {
      [delegate onScreenDataNotify:level description:toObjC(description) deviceId:toObjC(deviceId)];
    });
  }
  void onPublishScreenNotify(const ScreenWindow& screen) override {
    tell(@selector(onPublishScreenNotify:),
         [=](auto delegate) { [delegate onPublishScreenNotify:toObjC<WYLVideoDevice>(screen)]; });
  }
  /// Its renderers are free for another one.
  void onUnpublishScreenNotify(const ScreenWindow& screen) override {
    onMain([=](WYLScreen* module) {
      if (![module isSelfDevice:toObjC(screen.id)]) [module detachRenderWithDeviceId:toObjC(screen.id)];
    });
    tell(@selector(onUnpublishScreenNotify:),
         [=](auto delegate) { [delegate onUnpublishScreenNotify:toObjC<WYLVideoDevice>(screen)]; });
  }
  void onSubscribeResult(int result, const std::string& deviceId) override {
    tell(@selector(onSubscribeResult:deviceId:),
         [=](auto delegate) { [delegate onSubscribeResult:result deviceId:toObjC(deviceId)]; });
  }
  void onUnsubscribeResult(int result, const std::string& deviceId) override {
    tell(@selector(onUnsubscribeResult:deviceId:),
         [=](auto delegate) { [delegate onUnsubscribeResult:result deviceId:toObjC(deviceId)]; });
  }
};

}  // namespace wylimp

struct WYLScreenParts : wylimp::Listening<IMScreen, wylimp::WYLScreenObserver> {
  using Listening::Listening;

  Weak<WYLRenderAdapters*> adapters;
};

@implementation WYLScreen

@synthesize withAudio = withAudio_;

+ (WYLScreen*)getScreen:(WYLRoom*)room {
  return (WYLScreen*)[room getModule:WYLModuleScreen];
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super initWithRoom:room type:WYLModuleScreen];
  if (!self) return nil;
  screen_ = new WYLScreenParts([room listeners], room.nativeScreen, self);
  screen_->adapters = [room getRenders];
  return self;
}

- (void)dealloc {
  if (screen_) [self.adapters removeAllScreenRenders];
  delete screen_;
  [super dealloc];
}

- (void)onDetach {
  [super onDetach];
  [self.adapters removeAllScreenRenders];
}

- (IMScreen*)native {
  return screen_->native();
}
- (id<WYLScreenDelegate>)delegate {
  return screen_->observer.delegate();
}
- (void)setDelegate:(id<WYLScreenDelegate>)delegate {
  screen_->observer.setDelegate(delegate);
}
- (WYLRenderAdapters*)adapters {
  return screen_->adapters.load().autoreleased();
}
- (void)setAdapters:(WYLRenderAdapters*)adapters {
  screen_->adapters = adapters;
}

// The own screen.

- (CGSize)getScreenSize:(NSUInteger)size {
  const CGSize whole = platform::startMainLoop() ? [[NSScreen mainScreen] frame].size : NSZeroSize;
  constexpr CGSize kSizes[] = {{640, 360}, {1280, 720}, {1920, 1080}};
  if (size >= std::size(kSizes)) return whole;
  const auto [longer, shorter] = kSizes[size];
  return whole.height > whole.width ? CGSizeMake(shorter, longer) : kSizes[size];
}

- (int)getVideoCodeType {
  int32_t codec = WYLCodecVP8;
  IWYLEngine::Instance()->getOption(qelv::wyl::eo_video_codec_priority, &codec);
  return codec;
}

- (NSInteger)publishScreen:(NSUInteger)size fps:(int)fps {
  if (!self.native) return WYL_Error_NoNativeobject;
  std::vector<ScreenWindow> screens;
  self.native->getScreenWindows(screens);
  if (screens.empty()) return WYL_Error_Not_Found;
  const CGSize wanted = [self getScreenSize:size];
  WYLCameraCapability* const capability = [[[WYLCameraCapability alloc] initWithWidth:int64_t(wanted.width)
                                                                               height:int64_t(wanted.height)
                                                                                  fps:fps] autorelease];
  ScreenWindow& whole = screens.front();
  whole.publishedQualities = {};
  whole.publishedQualities.setStreamOptions(StreamType::main, [capability toCpp],
                                            static_cast<qelv::wyl::VideoCodec>([self getVideoCodeType]));
  return self.native->publishScreen(whole);
}
- (NSInteger)unpublishScreen {
  return call(self.native, &IMScreen::unpublishScreen);
}

- (NSInteger)updateScreenData:(NSString*)deviceId level:(NSInteger)level description:(NSString*)description {
  return call(self.native, &IMScreen::updateScreenData, deviceId, level, toCpp(description));
}
- (NSInteger)setScreenBitrate:(NSString*)deviceId min:(NSInteger)min max:(NSInteger)max {
  return self.native ? WYL_Error_Not_Implemented : WYL_Error_NoNativeobject;
}
- (void)setPublishScreenKeepAliveTime:(NSInteger)time {
  if (self.native) self.native->setPublishKeepAliveTime(static_cast<int>(time));
}

// The screens of others.

- (NSInteger)subscribe:(NSString*)deviceId {
  return call(self.native, &IMScreen::subscribe, deviceId);
}
- (NSInteger)unsubscribe:(NSString*)deviceId {
  return call(self.native, &IMScreen::unsubscribe, deviceId);
}
- (BOOL)isScreenSubscribed:(NSString*)deviceId {
  return self.native && deviceId && self.native->isScreenSubscribed(toCpp(deviceId));
}
- (NSMutableArray*)getPublishedScreens {
  std::vector<ScreenWindow> screens;
  if (!self.native) return nil;
  self.native->getPublishedScreens(screens);
  return toObjC<WYLVideoDevice>(screens);
}
- (NSMutableArray*)getSubscribedScreens {
  std::vector<ScreenWindow> screens;
  if (!self.native) return nil;
  self.native->getSubscribedScreens(screens);
  return toObjC<WYLVideoDevice>(screens);
}
- (NSMutableArray*)publishedScreens {
  return [self getPublishedScreens];
}
- (NSMutableArray*)subscribedScreens {
  // The kit keeps the subscription of a screen that has ended until it is told otherwise.
  NSArray* const published = [self getPublishedScreens];
  NSMutableArray* const screens = [self getSubscribedScreens];
  for (WYLVideoDevice* const screen in [NSArray arrayWithArray:screens]) {
    if (![published containsObject:screen]) [screens removeObject:screen];
  }
  return screens;
}
- (WYLVideoDevice*)getPublishedScreen:(NSString*)deviceId {
  return withId(deviceId, self.publishedScreens);
}
- (WYLVideoDevice*)getSubscribedScreen:(NSString*)deviceId {
  return withId(deviceId, self.subscribedScreens);
}

// Renderers.

- (NSInteger)attachRenderWithDeviceId:(NSString*)deviceId render:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!deviceId || !renderer) return -1;
  return attachRenderer(self.adapters, deviceId, renderer, /*isScreen=*/YES, [=](IVideoRender* render) {
    [renderer setMirror:NO];  // It may have shown the own camera.
    return self.native->attachRender(toCpp(deviceId), render);
  });
}
- (RenderCall)detachCall {
  return [self](IVideoRender* render) { return self.native->detachRender(render); };
}
- (NSInteger)detachRenderWithDeviceId:(NSString*)deviceId {
  if (!self.native) return WYL_Error_NoNativeobject;
  return deviceId ? detachRenderers(self.adapters, deviceId, [self detachCall]) : -1;
}
- (NSInteger)detachRenderWithRender:(id<WYLVideoRenderer>)renderer {
  if (!self.native) return WYL_Error_NoNativeobject;
  return renderer ? detachRenderer(self.adapters, renderer, [self detachCall]) : -1;
}

@end
