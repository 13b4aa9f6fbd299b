#ifndef TESTS_SUPPORT_PROCESSORASDEVICE_H_
#define TESTS_SUPPORT_PROCESSORASDEVICE_H_

#include <memory>

#include "wyl/mediaext/codecs/devicefactories.h"

namespace wyltest {

/// In place of the video hardware that machines for tests do not have.
inline const rtcimp::VideoDevice* processor() { return &rtcimp::VideoDevices().back(); }
inline std::unique_ptr<webrtc::VideoEncoderFactory> ProcessorAsDevice() {
  return rtcimp::CreateDeviceEncoderFactory(processor);
}

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PROCESSORASDEVICE_H_
