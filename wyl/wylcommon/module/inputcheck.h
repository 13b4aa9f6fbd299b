#ifndef WYL_WYLCOMMON_MODULE_INPUTCHECK_H_
#define WYL_WYLCOMMON_MODULE_INPUTCHECK_H_

#include <cstdint>
#include <string>

#include "wyl/annotationtool.h"
#include "wyl/device.h"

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

/// The checks that public calls begin with: `WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));`. Each answers
/// `WYL_Success`, or logs what is wrong and answers `WYL_Error_Invalid_Arg`.
[[nodiscard]] int32_t InputStringArgValid(const std::string& text);
[[nodiscard]] int32_t InputStringArgValid(const std::string& first, const std::string& second);
[[nodiscard]] int32_t InputPointArgValid(const void* pointer);
[[nodiscard]] int32_t InputPointArgValid(const void* pointer, int32_t flag);
[[nodiscard]] int32_t InputHandleArgValid(int64_t handle);
[[nodiscard]] int32_t InputFilepathArgValid(const std::string& path);

[[nodiscard]] int32_t InputDeviceArgValid(const qelv::wyl::Device& device);
[[nodiscard]] int32_t InputCameraTypeArgValid(qelv::wyl::CameraType type);

/// Sizes below 3840 x 2160 at less than 60 frames per second.
[[nodiscard]] int32_t InputCapabilityArgValid(const qelv::wyl::CameraCapability& capability);

/// 16000, 44100 and 48000 Hz, mono and stereo, in packets of 20 ms. The name does not matter.
[[nodiscard]] int32_t InputCodecArgValid(const CodecInst& codec);

/// Both bounds are allowed.
[[nodiscard]] int32_t InputValueRange(int32_t value, int32_t minimum, int32_t maximum);
[[nodiscard]] int32_t InputValueRange(float value, float minimum, float maximum);

/// Exactly one of the tools from `mouse` to `img`.
[[nodiscard]] int32_t InputAnnotationToolArgValid(qelv::wyl::AnnotationToolType type);
[[nodiscard]] int32_t InputAnnotationToolArgValid_OnlyOne(qelv::wyl::AnnotationToolType type);

/// `WYL_Error_Invalid_Arg` for an empty id and one with a brace. Logs nothing.
[[nodiscard]] int32_t UserIdIsInvalid(const std::string& userId);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_INPUTCHECK_H_
