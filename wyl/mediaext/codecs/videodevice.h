#ifndef WYL_MEDIAEXT_CODECS_VIDEODEVICE_H_
#define WYL_MEDIAEXT_CODECS_VIDEODEVICE_H_

#include <span>

extern "C" {
#include <libavutil/hwcontext.h>
}

#include "wyl/mediaext/codecs/avobjects.h"

namespace rtcimp {

/// A kind of hardware that encodes and decodes H.264, as the library of codecs knows it.
struct VideoDevice {
  const char* files;  ///< Without any of these, this machine has no such device.
  const char* encoder;
  const char* decoder;
  AVPixelFormat pixels;   ///< What the encoder takes.
  AVHWDeviceType memory;  ///< Where these are, if not in the computer's.
  struct Option {
    const char* name;
    const char* value;
  };
  std::span<const Option> options = {};  ///< Of the encoder.
};

/// In the order in which they are tried. The last is the processor, for tests on machines without any.
std::span<const VideoDevice> VideoDevices();

/// The device's own, which everybody shares. Null when it cannot be had.
Av<AVBufferRef> MemoryOf(const VideoDevice& device);

/// Looks for a device, once in the life of the process, on a thread of its own: drivers can take seconds to wake up.
/// What works is used from then on.
void LookForVideoDevice();

/// For videos that begin after this. Null for none, as at the beginning.
void UseVideoDevice(const VideoDevice* device);
const VideoDevice* UsedVideoDevice();

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_VIDEODEVICE_H_
