#ifndef WYL_OBJC_WYLSCREEN_H_
#define WYL_OBJC_WYLSCREEN_H_

#import "wyl/objc/wyldevice.h"
#import "wyl/objc/wylmodule.h"
#import "wyl/objc/wylvideorenderer.h"

#ifdef __cplusplus
#include "wyl/imscreen.h"
#endif

@class WYLRenderAdapters;

/// Sizes of a shared screen: its longer side is at most so long.
enum { WYLScreen640 = 0, WYLScreen1280 = 1, WYLScreen1920 = 2, WYLScreenWhole = 3 };

@protocol WYLScreenDelegate <NSObject>
@optional
/// Of anybody's screen. `WYLDeviceNone`: its owner has left.
- (void)onScreenStatusNotify:(int)status deviceId:(NSString*)deviceId;
/// Another participant has called `updateScreenData:level:description:`.
- (void)onScreenDataNotify:(NSInteger)level description:(NSString*)description deviceId:(NSString*)deviceId;
/// Somebody shares a screen. One of another participant can be subscribed from now on.
- (void)onPublishScreenNotify:(WYLVideoDevice*)screen;
- (void)onUnpublishScreenNotify:(WYLVideoDevice*)screen;
- (void)onSubscribeResult:(NSInteger)result deviceId:(NSString*)deviceId;
- (void)onUnsubscribeResult:(NSInteger)result deviceId:(NSString*)deviceId;
@end

/// Shared screens of a room.
WYL_API
@interface WYLScreen : WYLModule {
 @private
  struct WYLScreenParts* screen_;
  BOOL withAudio_;
}
@property(nonatomic, assign) BOOL withAudio;                       ///< Kept for the application.
@property(nonatomic, assign) id<WYLScreenDelegate> delegate;       ///< Weak.
@property(nonatomic, readonly) NSMutableArray* publishedScreens;   ///< `WYLVideoDevice`
@property(nonatomic, readonly) NSMutableArray* subscribedScreens;  ///< `WYLVideoDevice`
@property(nonatomic, assign) WYLRenderAdapters* adapters;          ///< Weak.

+ (WYLScreen*)getScreen:(WYLRoom*)room;

/// Shares the whole screen in one of the sizes above. After a 0, `onPublishScreenNotify:` follows, or nothing when the
/// screen cannot be captured.
- (NSInteger)publishScreen:(NSUInteger)size fps:(int)fps;
- (NSInteger)unpublishScreen;
- (CGSize)getScreenSize:(NSUInteger)size;
- (int)getVideoCodeType;
- (NSInteger)updateScreenData:(NSString*)deviceId level:(NSInteger)level description:(NSString*)description;
- (NSInteger)setScreenBitrate:(NSString*)deviceId
                          min:(NSInteger)min
                          max:(NSInteger)max;  ///< Not supported: `WYL_Error_Not_Implemented`.
- (void)setPublishScreenKeepAliveTime:(NSInteger)time;

// To watch the screens of others.

- (NSInteger)subscribe:(NSString*)deviceId;
- (NSInteger)unsubscribe:(NSString*)deviceId;
- (BOOL)isScreenSubscribed:(NSString*)deviceId;
- (NSMutableArray*)getPublishedScreens;
- (NSMutableArray*)getSubscribedScreens;
- (WYLVideoDevice*)getPublishedScreen:(NSString*)deviceId;
- (WYLVideoDevice*)getSubscribedScreen:(NSString*)deviceId;

/// As that of `WYLVideo`.
- (NSInteger)attachRenderWithDeviceId:(NSString*)deviceId render:(id<WYLVideoRenderer>)renderer;
- (NSInteger)detachRenderWithDeviceId:(NSString*)deviceId;
- (NSInteger)detachRenderWithRender:(id<WYLVideoRenderer>)renderer;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::IMScreen* native;  ///< Its listener is this object's.
#endif
@end

#endif  // WYL_OBJC_WYLSCREEN_H_
