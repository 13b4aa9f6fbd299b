#ifndef WYL_OBJC_WYLVIDEOOPTION_H_
#define WYL_OBJC_WYLVIDEOOPTION_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include <vector>

#include "wyl/device.h"
#include "wyl/videooption.h"
#endif

/// A published camera or screen has a main stream and up to two smaller ones.
enum { WYLStreamMain = 0, WYLStreamAssist1 = 1, WYLStreamAssist2 = 2 };
enum { WYLQualityLow = 1, WYLQualityNormal = 2, WYLQualityHigh = 4 };
enum { WYLRatio4_3 = 0, WYLRatio16_9 = 1, WYLRatioCif = 2 };
enum { WYLCodecVP8 = 0, WYLCodecH264 = 1, WYLCodecVP9 = 2, WYLCodecH265 = 3 };

/// A picture size with its frame rate. The part of the picture that is used is given in percent of its width and
/// height; all 0 is the whole. Two of one size and frame rate are equal.
WYL_API
@interface WYLCameraCapability : NSObject {
 @private
  int64_t width_;
  int64_t height_;
  int64_t maxFPS_;
  int64_t catX_;
  int64_t catY_;
  int64_t catW_;
  int64_t catH_;
}
@property(nonatomic, assign) int64_t width;
@property(nonatomic, assign) int64_t height;
@property(nonatomic, assign) int64_t maxFPS;
@property(nonatomic, assign) int64_t catX;
@property(nonatomic, assign) int64_t catY;
@property(nonatomic, assign) int64_t catW;
@property(nonatomic, assign) int64_t catH;

- (instancetype)initWithWidth:(int64_t)width height:(int64_t)height fps:(int64_t)fps;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::CameraCapability*)capability;
- (qelv::wyl::CameraCapability)toCpp;
#endif
@end

/// The sizes that a device offers.
WYL_API
@interface WYLVideoDeviceOptions : NSObject {
 @private
  struct WYLVideoDeviceOptionsParts* parts_;
}
- (instancetype)initWithInt32:(uint32_t)options;
- (uint32_t)toInt;

- (BOOL)hasQuality:(int)quality;
/// Adds sizes (`WYLCameraCapability`); one that the kit does not have is left out. Returns 0.
- (NSInteger)setCapabilities:(NSArray*)capabilities;
- (NSMutableArray*)getCapabilities;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::VideoDeviceOptions*)options;
- (qelv::wyl::VideoDeviceOptions)toCpp;
- (std::vector<qelv::wyl::CameraCapability>)objc2cppCapabilities:(NSArray*)capabilities;
/// Empties the list.
- (NSMutableArray*)cpp2objcCapabilities:(std::vector<qelv::wyl::CameraCapability>*)capabilities;
#endif
@end

/// What a camera or screen publishes: size, quality and codec of each stream.
WYL_API
@interface WYLPublishVideoOptions : NSObject {
 @private
  struct WYLPublishVideoOptionsParts* parts_;
}
/// For the main stream.
- (instancetype)initWithCapability:(WYLCameraCapability*)capability codec:(int)codec;
- (instancetype)initWithInt32:(uint32_t)options;
- (uint32_t)toInt;

- (BOOL)hasQuality:(int)quality;
- (int)getRatio;
- (void)setRatio:(int)ratio;

/// The size follows from the quality and the ratio. `WYL_Error_Invalid_Arg` for an unknown stream.
- (NSInteger)setStreamOptionsWithQuality:(int)stream quality:(int)quality codec:(int)codec;
- (NSInteger)setStreamOptionsWithCapability:(int)stream capability:(WYLCameraCapability*)capability codec:(int)codec;
- (WYLCameraCapability*)getStreamCapability:(int)stream;
- (int)getStreamQuality:(int)stream;
- (int)getStreamCodec:(int)stream;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::PublishVideoOptions*)options;
- (qelv::wyl::PublishVideoOptions)toCpp;
#endif
@end

WYL_API
@interface WYLAudioParams : NSObject {
 @private
  uint64_t channel_;
  uint64_t sampleRate_;
  uint64_t bitrate_;
}
@property(nonatomic, assign) uint64_t channel;
@property(nonatomic, assign) uint64_t sampleRate;
@property(nonatomic, assign) uint64_t bitrate;

- (instancetype)initWithChannel:(uint64_t)channel sampleRate:(uint64_t)sampleRate bitrate:(uint64_t)bitrate;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::AudioParams*)params;
- (qelv::wyl::AudioParams)toCpp;
#endif
@end

#endif  // WYL_OBJC_WYLVIDEOOPTION_H_
