#ifndef WYL_OBJC_WYLDEVICE_H_
#define WYL_OBJC_WYLDEVICE_H_

#import <Foundation/Foundation.h>

#import "wyl/objc/wylvideooption.h"

#ifdef __cplusplus
#include "wyl/device.h"
#endif

enum { WYLDeviceNone = 0, WYLDeviceReady = 1, WYLDevicePublished = 2, WYLDeviceMuted = 3 };
enum { WYLCameraUnknown = 0, WYLCameraFront = 1, WYLCameraBack = 2 };

/// A camera, microphone, speaker or screen. Two with one `id` are equal.
WYL_API
@interface WYLDevice : NSObject {
 @private
  NSString* id_;
  NSString* name_;
  int32_t status_;
}
@property(nonatomic, readonly) NSString* id;
@property(nonatomic, readonly) NSString* name;
@property(nonatomic, assign) int32_t status;

- (instancetype)initWithId:(NSString*)deviceId name:(NSString*)name;

- (BOOL)isValid;
- (void)setNewId:(NSString*)deviceId;
- (void)setNewName:(NSString*)name;
- (void)updateName:(NSString*)name;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::Device*)device;
- (qelv::wyl::Device)toCpp;
#endif
@end

WYL_API
@interface WYLVideoDevice : WYLDevice {
 @private
  int64_t level_;
  NSString* adescription_;
  WYLVideoDeviceOptions* deviceQualities_;
  WYLPublishVideoOptions* publishedQualities_;
}
@property(nonatomic, assign) int64_t level;
@property(nonatomic, copy) NSString* adescription;
@property(nonatomic, retain) WYLVideoDeviceOptions* deviceQualities;      ///< What the device can capture.
@property(nonatomic, retain) WYLPublishVideoOptions* publishedQualities;  ///< What is published of it.

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::VideoDevice*)device;
- (qelv::wyl::VideoDevice)toCpp;
#endif
@end

WYL_API
@interface WYLCamera : WYLVideoDevice {
 @private
  int32_t type_;
}
@property(nonatomic, readonly) int32_t type;

- (instancetype)initWithDeviceId:(NSString*)deviceId name:(NSString*)name;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::Camera*)camera;
- (qelv::wyl::Camera)toCpp;
#endif
@end

WYL_API
@interface WYLScreenWindow : WYLVideoDevice
#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::ScreenWindow*)screen;
- (qelv::wyl::ScreenWindow)toCpp;
#endif
@end

#endif  // WYL_OBJC_WYLDEVICE_H_
