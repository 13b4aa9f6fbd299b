#ifndef WYL_FOURCC_H_
#define WYL_FOURCC_H_

#include <cstdint>

namespace qelv::wyl {

/// Formats of video that an application feeds in. The lowest byte is the first character. Pixels of the RGB formats
/// begin with blue in memory.
enum class FourCC : uint32_t {
  I420 = 0x30323449,
  NV21 = 0x3132564E,
  NV12 = 0x3231564E,
  YV12 = 0x32315659,
  YUY2 = 0x32595559,
  ARGB = 0x42475241,
  BG24 = 0x47423432,  ///< Spelled "24BG".
  MJPG = 0x47504A4D,
  UYVY = 0x59565955,
  H264 = 0x34363248,
  H265 = 0x35363248,
};

}  // namespace qelv::wyl

#endif  // WYL_FOURCC_H_
