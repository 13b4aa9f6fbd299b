#ifndef WYL_OBJC_CVPIXELBUFFER_H_
#define WYL_OBJC_CVPIXELBUFFER_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

// Pictures in memory that the application fills, which this platform lacks. They have a plane of brightness, and one
// that has the two colours side by side, with half the width and height, rounded up.

@class CVPixelBuffer;
/// An object: `retain` and `release` work, too.
typedef CVPixelBuffer* CVPixelBufferRef;

typedef int32_t CVReturn;
enum {
  kCVReturnSuccess = 0,
  kCVReturnAllocationFailed = -6662,
  kCVReturnInvalidPixelFormat = -6680,
  kCVReturnInvalidSize = -6681,
};

enum {
  kCVPixelFormatType_420YpCbCr8BiPlanarVideoRange = 0x34323076,  ///< '420v': black is 16, white is 235.
  kCVPixelFormatType_420YpCbCr8BiPlanarFullRange = 0x34323066,   ///< '420f': black is 0, white is 255.
};

#ifdef __cplusplus
extern "C" {
#endif

/// Gives the caller a buffer of its own. `allocator` and `attributes` are nil: there is one kind of memory.
WYL_API CVReturn CVPixelBufferCreate(id allocator, size_t width, size_t height, OSType format, NSDictionary* attributes,
                                     CVPixelBufferRef* buffer);
WYL_API void CVPixelBufferRelease(CVPixelBufferRef buffer);

// 0 for nil.
WYL_API OSType CVPixelBufferGetPixelFormatType(CVPixelBufferRef buffer);
WYL_API size_t CVPixelBufferGetWidth(CVPixelBufferRef buffer);
WYL_API size_t CVPixelBufferGetHeight(CVPixelBufferRef buffer);

WYL_API void* CVPixelBufferGetBaseAddressOfPlane(CVPixelBufferRef buffer, size_t plane);
WYL_API size_t CVPixelBufferGetBytesPerRowOfPlane(CVPixelBufferRef buffer, size_t plane);

#ifdef __cplusplus
}
#endif

#endif  // WYL_OBJC_CVPIXELBUFFER_H_
