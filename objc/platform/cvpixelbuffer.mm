#import "wyl/objc/cvpixelbuffer.h"

#include <cstdint>
#include <cstdlib>

namespace {

constexpr size_t kLongestSide = 16384;  // Of a frame of the kit.

}  // namespace

@interface CVPixelBuffer : NSObject {
 @public
  OSType format_;
  size_t width_, height_;
  uint8_t* pixels_;
}
@end

@implementation CVPixelBuffer

- (void)dealloc {
  std::free(pixels_);
  [super dealloc];
}

@end

CVReturn CVPixelBufferCreate(id /*allocator*/, size_t width, size_t height, OSType format, NSDictionary* /*attributes*/,
                             CVPixelBufferRef* buffer) {
  *buffer = nil;
  if (format != kCVPixelFormatType_420YpCbCr8BiPlanarVideoRange &&
      format != kCVPixelFormatType_420YpCbCr8BiPlanarFullRange) {
    return kCVReturnInvalidPixelFormat;
  }
  if (width == 0 || height == 0 || width > kLongestSide || height > kLongestSide) return kCVReturnInvalidSize;

  CVPixelBuffer* const created = [[CVPixelBuffer alloc] init];
  created->format_ = format;
  created->width_ = width;
  created->height_ = height;
  const size_t bytes = width * height + CVPixelBufferGetBytesPerRowOfPlane(created, 1) * ((height + 1) / 2);
  created->pixels_ = static_cast<uint8_t*>(std::calloc(bytes, 1));
  if (!created->pixels_) {
    [created release];
    return kCVReturnAllocationFailed;
  }
  *buffer = created;
  return kCVReturnSuccess;
}

void CVPixelBufferRelease(CVPixelBufferRef buffer) { [buffer release]; }

OSType CVPixelBufferGetPixelFormatType(CVPixelBufferRef buffer) { return buffer ? buffer->format_ : 0; }

size_t CVPixelBufferGetWidth(CVPixelBufferRef buffer) { return buffer ? buffer->width_ : 0; }

size_t CVPixelBufferGetHeight(CVPixelBufferRef buffer) { return buffer ? buffer->height_ : 0; }

void* CVPixelBufferGetBaseAddressOfPlane(CVPixelBufferRef buffer, size_t plane) {
  return plane == 0 ? buffer->pixels_ : buffer->pixels_ + buffer->width_ * buffer->height_;
}

size_t CVPixelBufferGetBytesPerRowOfPlane(CVPixelBufferRef buffer, size_t plane) {
  return plane == 0 ? buffer->width_ : (buffer->width_ + 1) / 2 * 2;
}
