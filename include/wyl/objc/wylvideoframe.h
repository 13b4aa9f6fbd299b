#ifndef WYL_OBJC_WYLVIDEOFRAME_H_
#define WYL_OBJC_WYLVIDEOFRAME_H_

#import "wyl/objc/cvpixelbuffer.h"
#import "wyl/objc/rtcvideoframe.h"

/// A picture, and its pixels in three planes. Each of those properties converts the picture, if it has another form:
/// ask `newI420VideoFrame` first when you read several.
__attribute__((visibility("default")))
@interface WYLVideoFrame : NSObject {
 @private
  NSInteger rotation_;
  int64_t timeStampNs_;
  id<RTCVideoFrameBuffer> buffer_;
}

/// By how many degrees (0, 90, 180 or 270) the picture is to be turned clockwise when it is shown.
@property(nonatomic, readonly) NSInteger rotation;
@property(nonatomic, readonly) int64_t timeStampNs;
@property(nonatomic, readonly) id<RTCVideoFrameBuffer> buffer;

@property(nonatomic, readonly) NSUInteger width;
@property(nonatomic, readonly) NSUInteger height;
@property(nonatomic, readonly) NSUInteger chromaWidth;
@property(nonatomic, readonly) NSUInteger chromaHeight;
@property(nonatomic, readonly) NSUInteger strideY;
@property(nonatomic, readonly) NSUInteger strideU;
@property(nonatomic, readonly) NSUInteger strideV;
@property(nonatomic, readonly) const uint8_t* dataY;
@property(nonatomic, readonly) const uint8_t* dataU;
@property(nonatomic, readonly) const uint8_t* dataV;

- (instancetype)initWithBuffer:(id<RTCVideoFrameBuffer>)buffer
                      rotation:(NSInteger)rotation
                   timeStampNs:(int64_t)timeStampNs;
- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer
                           rotation:(NSInteger)rotation
                        timeStampNs:(int64_t)timeStampNs;
/// A part of the picture in another size. Has no planes when that part is not inside.
- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer
                        scaledWidth:(int)scaledWidth
                       scaledHeight:(int)scaledHeight
                          cropWidth:(int)cropWidth
                         cropHeight:(int)cropHeight
                              cropX:(int)cropX
                              cropY:(int)cropY
                           rotation:(NSInteger)rotation
                        timeStampNs:(int64_t)timeStampNs;

- (WYLVideoFrame*)newI420VideoFrame;

@end

#endif  // WYL_OBJC_WYLVIDEOFRAME_H_
