#ifndef WYL_VIDEORENDER_PIXELFORMAT_H_
#define WYL_VIDEORENDER_PIXELFORMAT_H_

#include <cstddef>
#include <cstdint>

namespace rtcimp {

/// Bytes of a pixel in a format that has them side by side; 0 for any other.
int packedPixelBytes(uint32_t fourcc);

/// Bytes of a picture, or 0 when a frame cannot be made of that format. One byte at least for compressed pictures,
/// whose size is known only when they are read.
size_t pictureBytes(uint32_t fourcc, int width, int height);

}  // namespace rtcimp

#endif  // WYL_VIDEORENDER_PIXELFORMAT_H_
