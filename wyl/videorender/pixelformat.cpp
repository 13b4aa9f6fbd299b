#include "wyl/videorender/pixelformat.h"

#include "third_party/libyuv/include/libyuv/video_common.h"

namespace rtcimp {

int packedPixelBytes(uint32_t fourcc) {
  switch (libyuv::CanonicalFourCC(fourcc)) {
    case libyuv::FOURCC_ARGB:
    case libyuv::FOURCC_ABGR:
    case libyuv::FOURCC_BGRA:
    case libyuv::FOURCC_RGBA:
      return 4;
    case libyuv::FOURCC_24BG:
    case libyuv::FOURCC_RAW:
      return 3;
    case libyuv::FOURCC_RGBP:
    case libyuv::FOURCC_RGBO:
    case libyuv::FOURCC_R444:
    case libyuv::FOURCC_YUY2:
    case libyuv::FOURCC_UYVY:
      return 2;
    default:
      return 0;
  }
}

size_t pictureBytes(uint32_t fourcc, int width, int height) {
  const size_t evenWidth = (width + 1) / 2 * 2, pixels = static_cast<size_t>(width) * height;
  switch (libyuv::CanonicalFourCC(fourcc)) {
    case libyuv::FOURCC_I400:
      return pixels;
    case libyuv::FOURCC_I420:
    case libyuv::FOURCC_YV12:
    case libyuv::FOURCC_NV12:
    case libyuv::FOURCC_NV21:
      return pixels + evenWidth * ((height + 1) / 2);
    case libyuv::FOURCC_I422:
    case libyuv::FOURCC_YV16:
      return pixels + evenWidth * height;
    case libyuv::FOURCC_I444:
    case libyuv::FOURCC_YV24:
      return pixels * 3;
    case libyuv::FOURCC_YUY2:
    case libyuv::FOURCC_UYVY:
      return evenWidth * 2 * height;
    case libyuv::FOURCC_MJPG:
      return 1;
    default:
      return pixels * packedPixelBytes(fourcc);
  }
}

}  // namespace rtcimp
