#include "objc/platform/rtcvideoframe.h"

#include <utility>

using qelv::wyl::IVideoFrame;

@implementation RTCI420Buffer

- (instancetype)initWithFrame:(std::unique_ptr<const IVideoFrame>)frame {
  self = [super init];
  if (self) frame_ = std::move(frame);
  return self;
}

- (id<RTCI420Buffer>)toI420 {
  return self;
}

- (int)width {
  return frame_->width();
}
- (int)height {
  return frame_->height();
}
- (int)chromaWidth {
  return (frame_->width() + 1) / 2;
}
- (int)chromaHeight {
  return (frame_->height() + 1) / 2;
}
- (int)strideY {
  return frame_->strideY();
}
- (int)strideU {
  return frame_->strideU();
}
- (int)strideV {
  return frame_->strideV();
}
- (const uint8_t*)dataY {
  return frame_->dataY();
}
- (const uint8_t*)dataU {
  return frame_->dataU();
}
- (const uint8_t*)dataV {
  return frame_->dataV();
}

@end

@implementation RTCVideoFrame

@synthesize buffer = buffer_;
@synthesize rotation = rotation_;
@synthesize timeStampNs = timeStampNs_;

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

- (void)dealloc {
  [buffer_ release];
  [super dealloc];
}

- (int)width {
  return [buffer_ width];
}

- (int)height {
  return [buffer_ height];
}

- (RTCVideoFrame*)newI420VideoFrame {
  return [[RTCVideoFrame alloc] initWithBuffer:[buffer_ toI420] rotation:rotation_ timeStampNs:timeStampNs_];
}

@end

RTCVideoFrame* platform::toRTCVideoFrame(const IVideoFrame& frame) {
  std::unique_ptr<const IVideoFrame> picture(
      frame.isNativeFrame() ? frame.Stretch(frame.width(), frame.height(), /*interpolate=*/false, /*crop=*/false)
                            : frame.Clone());
  if (!picture) return nil;
  RTCI420Buffer* const buffer = [[[RTCI420Buffer alloc] initWithFrame:std::move(picture)] autorelease];
  return [[[RTCVideoFrame alloc] initWithBuffer:buffer rotation:frame.rotation()
                                    timeStampNs:frame.timestampUs() * 1000] autorelease];
}
