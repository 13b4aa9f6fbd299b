#ifndef WYL_WYLCOMMON_OFFERED_ARGUMENTCHECKS_H_
#define WYL_WYLCOMMON_OFFERED_ARGUMENTCHECKS_H_

#include <cstdint>
#include <string>

#include "wyl/videooption.h"

namespace rtcimp {

/// The format of PCM that is handed to applications.
struct CodecInst {
  int32_t pltype;
  char plname[32];
  int32_t plfreq;   ///< Samples per second.
  int32_t pacsize;  ///< Samples per packet.
  int32_t channels;
  int32_t rate;  ///< Bits per second.
};

/// More checks like those in `inputcheck.h`.
[[nodiscard]] int32_t InputHandleArgValid(int64_t handle);
[[nodiscard]] int32_t InputFilepathArgValid(const std::string& path);

/// Sizes below 3840 x 2160 at less than 60 frames per second.
[[nodiscard]] int32_t InputCapabilityArgValid(const qelv::wyl::CameraCapability& capability);

/// 16000, 44100 and 48000 Hz, mono and stereo, in packets of 20 ms. The name does not matter.
[[nodiscard]] int32_t InputCodecArgValid(const CodecInst& codec);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_OFFERED_ARGUMENTCHECKS_H_
