#ifndef WYL_OBJC_WYLFAKEVIDEOCAPTURER_H_
#define WYL_OBJC_WYLFAKEVIDEOCAPTURER_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include "wyl/fakevideocapturer.h"
#endif

/// Formats of the pictures that an application feeds.
enum { WYLFormatI420 = 0, WYLFormatYV12 = 1, WYLFormatNV21 = 2, WYLFormatNV12 = 3 };

@protocol WYLFakeVideoCapturerDelegate <NSObject>
@optional
/// Pictures are wanted from now on. What it answers does not matter.
- (BOOL)onStart;
/// Called on a thread of the kit. Must not wait for the main thread.
- (void)onStop;
@end

/// A camera that the application feeds, for `-[WYLVideo publishLocalCamera:capturer:]`. Pictures are taken as long as
/// somebody shows or sends them (`WYL_Error_Wrong_Status` otherwise) and copied during the call, which may come from
/// any thread.
WYL_API
@interface WYLFakeVideoCapturer : NSObject {
 @private
  struct WYLFakeVideoCapturerParts* parts_;
}
@property(nonatomic, assign) id<WYLFakeVideoCapturerDelegate> delegate;  ///< Weak.
@property(nonatomic, readonly) int fourFormat;                           ///< As it was made with.
@property(nonatomic, readonly) BOOL isScreen;

- (instancetype)initWithDelegate:(id<WYLFakeVideoCapturerDelegate>)delegate
                      fourFormat:(int)format
                        isScreen:(BOOL)isScreen;
- (BOOL)isRunning;
/// Whether the video turns upright when the pictures are higher than wide.
- (void)enableLandscape:(BOOL)isEnabled;
- (void)destory;

// One picture. `pts` is its time in nanoseconds, or 0 for now. `rotation` (0, 90, 180, 270) is how far it has to be
// turned clockwise to be upright. `WYL_Error_Invalid_Arg` when the data do not hold such a picture.

/// In the format that was named last.
- (NSInteger)inputCapturedFrame:(NSData*)frame
                              w:(NSInteger)width
                              h:(NSInteger)height
                       rotation:(NSInteger)rotation
                         mirror:(BOOL)mirror
                            pts:(NSInteger)pts;
- (NSInteger)inputCapturedFrame2:(NSUInteger)length
                      fourFormat:(int)format
                         address:(const uint8_t*)address
                               w:(NSInteger)width
                               h:(NSInteger)height
                        rotation:(NSInteger)rotation
                          mirror:(BOOL)mirror
                             pts:(NSInteger)pts;
- (NSInteger)inputYUVFrame:(NSUInteger)length
                fourFormat:(int)format
                   address:(const uint8_t*)address
                    stride:(NSInteger)stride
                         w:(NSInteger)width
                         h:(NSInteger)height
                  rotation:(NSInteger)rotation
                    mirror:(BOOL)mirror
                       pts:(NSInteger)pts;
/// NV12 or NV21 in two places.
- (NSInteger)inputYUVFrame2:(NSInteger)pts
                 fourFormat:(int)format
                          w:(NSInteger)width
                          h:(NSInteger)height
                     stride:(NSInteger)stride
                    yAdress:(const uint8_t*)yPlane
                   uvAdress:(const uint8_t*)uvPlane
                   rotation:(NSInteger)rotation
                     mirror:(BOOL)mirror;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::FakeVideoCapturer* native;  ///< Null after `destory`.
#endif
@end

#endif  // WYL_OBJC_WYLFAKEVIDEOCAPTURER_H_
