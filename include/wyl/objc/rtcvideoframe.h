#ifndef WYL_OBJC_RTCVIDEOFRAME_H_
#define WYL_OBJC_RTCVIDEOFRAME_H_

#import <Foundation/Foundation.h>

@protocol RTCI420Buffer;

/// The pixels of a picture, in whatever form they are.
@protocol RTCVideoFrameBuffer <NSObject>
- (int)width;
- (int)height;
- (id<RTCI420Buffer>)toI420;
@end

/// Pixels in three planes: brightness (Y), and two of colour (U, V) with half the width and height, rounded up. A row
/// begins `stride` bytes after the one above.
@protocol RTCI420Buffer <RTCVideoFrameBuffer>
- (int)chromaWidth;
- (int)chromaHeight;
- (int)strideY;
- (int)strideU;
- (int)strideV;
- (const uint8_t*)dataY;
- (const uint8_t*)dataU;
- (const uint8_t*)dataV;
@end

/// A picture on its way to a renderer. Keeping it keeps its pixels.
@interface RTCVideoFrame : NSObject {
 @private
  id<RTCVideoFrameBuffer> buffer_;
  NSInteger rotation_;
  int64_t timeStampNs_;
}

@property(nonatomic, readonly) id<RTCVideoFrameBuffer> buffer;
/// By how many degrees (0, 90, 180 or 270) the picture is to be turned clockwise when it is shown.
@property(nonatomic, readonly) NSInteger rotation;
@property(nonatomic, readonly) int64_t timeStampNs;
@property(nonatomic, readonly) int width;
@property(nonatomic, readonly) int height;

- (instancetype)initWithBuffer:(id<RTCVideoFrameBuffer>)buffer
                      rotation:(NSInteger)rotation
                   timeStampNs:(int64_t)timeStampNs;

/// The same picture in three planes.
- (RTCVideoFrame*)newI420VideoFrame;

@end

#endif  // WYL_OBJC_RTCVIDEOFRAME_H_
