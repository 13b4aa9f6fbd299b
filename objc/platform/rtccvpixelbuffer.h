#ifndef OBJC_PLATFORM_RTCCVPIXELBUFFER_H_
#define OBJC_PLATFORM_RTCCVPIXELBUFFER_H_

#import "wyl/objc/cvpixelbuffer.h"
#import "wyl/objc/rtcvideoframe.h"

/// A picture of the application, or a part of it in another size. Shares its memory.
@interface RTCCVPixelBuffer : NSObject <RTCVideoFrameBuffer> {
 @private
  CVPixelBufferRef pixelBuffer_;
  int width_, height_;
  int cropX_, cropY_, cropWidth_, cropHeight_;
}

- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer;
- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer
                       adaptedWidth:(int)adaptedWidth
                      adaptedHeight:(int)adaptedHeight
                          cropWidth:(int)cropWidth
                         cropHeight:(int)cropHeight
                              cropX:(int)cropX
                              cropY:(int)cropY;

/// Nil when the part is not inside of the picture.
- (id<RTCI420Buffer>)toI420;

@end

#endif  // OBJC_PLATFORM_RTCCVPIXELBUFFER_H_
