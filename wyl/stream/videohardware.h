#ifndef WYL_STREAM_VIDEOHARDWARE_H_
#define WYL_STREAM_VIDEOHARDWARE_H_

#include "wyl/export.h"

namespace qelv::wyl {

/// Has H.264 encoded and decoded by the machine's video hardware, if there is any that works, from the first video on
/// that begins after it was found. Returns at once. For the Objective-C library only: applications in C++ do without.
WYL_API void useVideoHardware();

}  // namespace qelv::wyl

#endif  // WYL_STREAM_VIDEOHARDWARE_H_
