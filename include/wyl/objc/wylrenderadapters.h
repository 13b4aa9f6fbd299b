#ifndef WYL_OBJC_WYLRENDERADAPTERS_H_
#define WYL_OBJC_WYLRENDERADAPTERS_H_

#import "wyl/objc/wylroom.h"
#import "wyl/objc/wylvideorendereradapter.h"

@protocol WYLRenderAdaptersDelegate <NSObject>
- (BOOL)isSelfDevice:(NSString*)deviceId;
- (void)detachRender:(NSString*)deviceId;
@end

/// Which renderers show which cameras and screens of a room. `WYLVideo` and `WYLScreen` keep it.
WYL_API
@interface WYLRenderAdapters : NSObject {
 @private
  struct WYLRenderAdaptersParts* parts_;
}
@property(nonatomic, assign) id<WYLRenderAdaptersDelegate> delegate;  ///< Weak.
@property(nonatomic, readonly) NSMutableArray* adapters;              ///< `WYLVideoRendererAdapter`
@property(nonatomic, copy) NSString* frontLocalVideoId;
@property(nonatomic, copy) NSString* currpLocalVideoId;

- (instancetype)initWithDelegate:(id<WYLRenderAdaptersDelegate>)delegate;

/// Nil when the renderer shows another device.
- (WYLVideoRendererAdapter*)addRenderWithDeviceId:(NSString*)deviceId
                                           render:(id<WYLVideoRenderer>)renderer
                                         isScreen:(BOOL)isScreen;
/// Nil when there is none.
- (NSMutableArray*)getAdapterWithDeviceId:(NSString*)deviceId;
- (NSMutableArray*)getLocalVideoAdapter;
- (BOOL)isFrontCamera:(NSString*)deviceId;

// What they have removed, or nil.
- (WYLVideoRendererAdapter*)removeRenderWithDeviceId:(NSString*)deviceId;
- (WYLVideoRendererAdapter*)removeRenderWithRender:(id<WYLVideoRenderer>)renderer;

- (void)removeAllVideoRenders;
- (void)removeAllScreenRenders;
@end

@interface WYLRoom (WYLRenderAdapters) <WYLRenderAdaptersDelegate>
- (WYLRenderAdapters*)renders;
- (WYLRenderAdapters*)getRenders;
@end

#endif  // WYL_OBJC_WYLRENDERADAPTERS_H_
