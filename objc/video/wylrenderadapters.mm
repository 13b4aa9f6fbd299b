#import "wyl/objc/wylrenderadapters.h"

#include "objc/platform/weak.h"

using platform::Strong;
using platform::Weak;

struct WYLRenderAdaptersParts {
  Weak<id<WYLRenderAdaptersDelegate>> delegate;
  Strong<NSMutableArray*> adapters = Strong<NSMutableArray*>::adopt([[NSMutableArray alloc] init]);
  Strong<NSString*> frontLocalVideoId, currpLocalVideoId;
};

@implementation WYLRenderAdapters

- (instancetype)init {
  return [self initWithDelegate:nil];
}

- (instancetype)initWithDelegate:(id<WYLRenderAdaptersDelegate>)delegate {
  self = [super init];
  if (!self) return nil;
  parts_ = new WYLRenderAdaptersParts;
  parts_->delegate = delegate;
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (id<WYLRenderAdaptersDelegate>)delegate {
  return parts_->delegate.load().autoreleased();
}
- (void)setDelegate:(id<WYLRenderAdaptersDelegate>)delegate {
  parts_->delegate = delegate;
}
- (NSMutableArray*)adapters {
  return parts_->adapters.get();
}
- (NSString*)frontLocalVideoId {
  return parts_->frontLocalVideoId.autoreleased();
}
- (void)setFrontLocalVideoId:(NSString*)deviceId {
  parts_->frontLocalVideoId = Strong<NSString*>::adopt([deviceId copy]);
}
- (NSString*)currpLocalVideoId {
  return parts_->currpLocalVideoId.autoreleased();
}
- (void)setCurrpLocalVideoId:(NSString*)deviceId {
  parts_->currpLocalVideoId = Strong<NSString*>::adopt([deviceId copy]);
}

- (WYLVideoRendererAdapter*)adapterOf:(id<WYLVideoRenderer>)renderer {
  for (WYLVideoRendererAdapter* const adapter in self.adapters) {
    if (adapter.videoRenderer == renderer) return adapter;
  }
  return nil;
}

- (WYLVideoRendererAdapter*)addRenderWithDeviceId:(NSString*)deviceId
                                           render:(id<WYLVideoRenderer>)renderer
                                         isScreen:(BOOL)isScreen {
  if (!deviceId || !renderer) return nil;
  if (WYLVideoRendererAdapter* const known = [self adapterOf:renderer]) {
    return [known.deviceId isEqualToString:deviceId] ? known : nil;
  }
  WYLVideoRendererAdapter* const adapter = [[[WYLVideoRendererAdapter alloc] initWithRenderer:renderer
                                                                                     deviceId:deviceId
                                                                                     isScreen:isScreen] autorelease];
  [self.adapters addObject:adapter];
  return adapter;
}

- (NSMutableArray*)getAdapterWithDeviceId:(NSString*)deviceId {
  NSMutableArray* const found = [NSMutableArray array];
  for (WYLVideoRendererAdapter* const adapter in self.adapters) {
    if ([adapter.deviceId isEqual:deviceId]) [found addObject:adapter];
  }
  return [found count] > 0 ? found : nil;
}

- (NSMutableArray*)getLocalVideoAdapter {
  return [self getAdapterWithDeviceId:self.currpLocalVideoId];
}

- (BOOL)isFrontCamera:(NSString*)deviceId {
  return [self.frontLocalVideoId isEqual:deviceId];
}

- (WYLVideoRendererAdapter*)removeRenderWithDeviceId:(NSString*)deviceId {
  NSArray* const found = [self getAdapterWithDeviceId:deviceId];
  for (WYLVideoRendererAdapter* const adapter in found) {
    [self.adapters removeObjectIdenticalTo:adapter];
    [adapter.videoRenderer fillBlack];
    [adapter.videoRenderer setVideoId:nil];
  }
  return [found count] > 0 ? [found objectAtIndex:0] : nil;
}

- (WYLVideoRendererAdapter*)removeRenderWithRender:(id<WYLVideoRenderer>)renderer {
  WYLVideoRendererAdapter* const adapter = [[[self adapterOf:renderer] retain] autorelease];
  if (!adapter) return nil;
  [self.adapters removeObjectIdenticalTo:adapter];
  [renderer fillBlack];
  return adapter;
}

- (void)removeAllVideoRenders {
  [self removeAll:NO];
}
- (void)removeAllScreenRenders {
  [self removeAll:YES];
}

- (void)removeAll:(BOOL)isScreen {
  for (WYLVideoRendererAdapter* const adapter in [NSArray arrayWithArray:self.adapters]) {
    if (adapter.isScreen != isScreen) continue;
    [self.delegate detachRender:adapter.deviceId];
    [self.adapters removeObjectIdenticalTo:adapter];
  }
}

@end
