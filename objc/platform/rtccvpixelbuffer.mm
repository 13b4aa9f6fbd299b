#import "objc/platform/rtccvpixelbuffer.h"

#include <memory>
#include <utility>

#import "objc/platform/rtcvideoframe.h"
#include "wyl/fourcc.h"

using qelv::wyl::FourCC;
using qelv::wyl::IVideoFrame;

namespace {

/// In the pictures of the kit, the values of a plane begin with 16.
void narrow(uint8_t* plane, int bytes, int range) {
  for (uint8_t* value = plane; value < plane + bytes; ++value) *value = 16 + (*value * range + 127) / 255;
}

std::unique_ptr<const IVideoFrame> toFrame(CVPixelBufferRef buffer) {
  const auto plane = [&](size_t i) { return static_cast<uint8_t*>(CVPixelBufferGetBaseAddressOfPlane(buffer, i)); };
  const size_t width = CVPixelBufferGetWidth(buffer), height = CVPixelBufferGetHeight(buffer);
  std::unique_ptr<IVideoFrame> frame(
      IVideoFrame::CreateFrame(static_cast<uint32_t>(FourCC::NV12), plane(0), plane(1), width, height, width, height));
  if (CVPixelBufferGetPixelFormatType(buffer) == kCVPixelFormatType_420YpCbCr8BiPlanarFullRange) {
    const int colourRows = (frame->height() + 1) / 2;
    narrow(frame->mutableDataY(), frame->strideY() * frame->height(), 219);
    narrow(frame->mutableDataU(), frame->strideU() * colourRows, 224);
    narrow(frame->mutableDataV(), frame->strideV() * colourRows, 224);
  }
  return frame;
}

}  // namespace

@implementation RTCCVPixelBuffer

- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer {
  const auto width = static_cast<int>(CVPixelBufferGetWidth(pixelBuffer));
  const auto height = static_cast<int>(CVPixelBufferGetHeight(pixelBuffer));
  return [self initWithPixelBuffer:pixelBuffer
                      adaptedWidth:width
                     adaptedHeight:height
                         cropWidth:width
                        cropHeight:height
                             cropX:0
                             cropY:0];
}

- (instancetype)initWithPixelBuffer:(CVPixelBufferRef)pixelBuffer
                       adaptedWidth:(int)adaptedWidth
                      adaptedHeight:(int)adaptedHeight
                          cropWidth:(int)cropWidth
                         cropHeight:(int)cropHeight
                              cropX:(int)cropX
                              cropY:(int)cropY {
  self = [super init];
  if (!pixelBuffer) {
    [self release];
    return nil;
  }
  pixelBuffer_ = [pixelBuffer retain];
  width_ = adaptedWidth;
  height_ = adaptedHeight;
  cropX_ = cropX;
  cropY_ = cropY;
  cropWidth_ = cropWidth;
  cropHeight_ = cropHeight;
  return self;
}

- (void)dealloc {
  [pixelBuffer_ release];
  [super dealloc];
}

- (int)width {
  return width_;
}

- (int)height {
  return height_;
}

- (id<RTCI420Buffer>)toI420 {
  auto frame = toFrame(pixelBuffer_);
  const bool isWhole = cropWidth_ == frame->width() && cropHeight_ == frame->height();
  if (!isWhole) frame.reset(frame->CopyRange(cropX_, cropY_, cropWidth_, cropHeight_));
  if (!frame) return nil;
  const bool hasSize = width_ == frame->width() && height_ == frame->height();
  if (!hasSize) frame.reset(frame->Stretch(width_, height_, /*interpolate=*/true, /*crop=*/false));
  return frame ? [[[RTCI420Buffer alloc] initWithFrame:std::move(frame)] autorelease] : nil;
}

@end
