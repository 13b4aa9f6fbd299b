#import "wyl/objc/wylvideoframe.h"

#include <memory>

#import "objc/platform/rtccvpixelbuffer.h"
#import "objc/platform/rtcvideoframe.h"
#include "wyl/engineframe.h"
#import "wyl/objc/towylvideoframe.h"

@implementation WYLVideoFrame

@synthesize rotation = rotation_;
@synthesize timeStampNs = timeStampNs_;
@synthesize buffer = buffer_;

- (instancetype)initWithBuffer:(id<RTCVideoFrameBuffer>)buffer
                      rotation:(NSInteger)rotation
                   timeStampNs:(int64_t)timeStampNs {
  self = [super init];
  if (!self) return nil;
  buffer_ = [buffer retain];
  rotation_ = rotation;
  timeStampNs_ = timeStampNs;
  return self;
}

- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer
                           rotation:(NSInteger)rotation
                        timeStampNs:(int64_t)timeStampNs {
  RTCCVPixelBuffer* const buffer = [[[RTCCVPixelBuffer alloc] initWithPixelBuffer:pixelBuffer] autorelease];
  return [self initWithBuffer:buffer rotation:rotation timeStampNs:timeStampNs];
}

- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer
                        scaledWidth:(int)scaledWidth
                       scaledHeight:(int)scaledHeight
                          cropWidth:(int)cropWidth
                         cropHeight:(int)cropHeight
                              cropX:(int)cropX
                              cropY:(int)cropY
                           rotation:(NSInteger)rotation
                        timeStampNs:(int64_t)timeStampNs {
  RTCCVPixelBuffer* const buffer = [[[RTCCVPixelBuffer alloc] initWithPixelBuffer:pixelBuffer
                                                                     adaptedWidth:scaledWidth
                                                                    adaptedHeight:scaledHeight
                                                                        cropWidth:cropWidth
                                                                       cropHeight:cropHeight
                                                                            cropX:cropX
                                                                            cropY:cropY] autorelease];
  return [self initWithBuffer:buffer rotation:rotation timeStampNs:timeStampNs];
}

- (void)dealloc {
  [buffer_ release];
  [super dealloc];
}

- (WYLVideoFrame*)newI420VideoFrame {
  return [[WYLVideoFrame alloc] initWithBuffer:[buffer_ toI420] rotation:rotation_ timeStampNs:timeStampNs_];
}

- (NSString*)description {
  return [NSString stringWithFormat:@"<%@: %p, %ld,%ld,%@>", [self class], self, static_cast<long>(self.width),
                                    static_cast<long>(self.height), buffer_];
}

- (NSUInteger)width {
  return [buffer_ width];
}
- (NSUInteger)height {
  return [buffer_ height];
}
- (NSUInteger)chromaWidth {
  return [[buffer_ toI420] chromaWidth];
}
- (NSUInteger)chromaHeight {
  return [[buffer_ toI420] chromaHeight];
}
- (NSUInteger)strideY {
  return [[buffer_ toI420] strideY];
}
- (NSUInteger)strideU {
  return [[buffer_ toI420] strideU];
}
- (NSUInteger)strideV {
  return [[buffer_ toI420] strideV];
}
- (const uint8_t*)dataY {
  return [[buffer_ toI420] dataY];
}
- (const uint8_t*)dataU {
  return [[buffer_ toI420] dataU];
}
- (const uint8_t*)dataV {
  return [[buffer_ toI420] dataV];
}

@end

WYLVideoFrame* ToWYLVideoFrame(const webrtc::VideoFrame& frame) {
  const std::unique_ptr<const qelv::wyl::IVideoFrame> picture(qelv::wyl::toVideoFrame(frame));
  RTCVideoFrame* const converted = platform::toRTCVideoFrame(*picture);
  return [[[WYLVideoFrame alloc] initWithBuffer:converted.buffer
                                       rotation:converted.rotation
                                    timeStampNs:converted.timeStampNs] autorelease];
}

WYLVideoFrame* rtcapi::ToWYLVideoFrame(const webrtc::VideoFrame& frame) { return ::ToWYLVideoFrame(frame); }
