#ifndef WYL_WYLCOMMON_MODULE_INPUTCHECK_H_
#define WYL_WYLCOMMON_MODULE_INPUTCHECK_H_

#include <cstdint>
#include <string>

#include "wyl/device.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"

/// The answer of a check. A macro, because the log line begins with the name of the check.
#define WYL_CHECKED(valid, severity, complaint) \
  ((valid) ? WYL_Success : (WYL_LOG(severity) << (complaint), WYL_Error_Invalid_Arg))

namespace rtcimp {

/// The checks that public calls begin with: `WYL_RETURN_IF_FAILED(InputStringArgValid(roomId));`. Each answers
/// `WYL_Success`, or logs what is wrong and answers `WYL_Error_Invalid_Arg`.
[[nodiscard]] int32_t InputStringArgValid(const std::string& text);
[[nodiscard]] int32_t InputStringArgValid(const std::string& first, const std::string& second);
[[nodiscard]] int32_t InputPointArgValid(const void* pointer);
[[nodiscard]] int32_t InputPointArgValid(const void* pointer, int32_t flag);

[[nodiscard]] int32_t InputDeviceArgValid(const qelv::wyl::Device& device);
[[nodiscard]] int32_t InputCameraTypeArgValid(qelv::wyl::CameraType type);

/// Both bounds are allowed.
[[nodiscard]] int32_t InputValueRange(int32_t value, int32_t minimum, int32_t maximum);
[[nodiscard]] int32_t InputValueRange(float value, float minimum, float maximum);

/// `WYL_Error_Invalid_Arg` for an empty id and one with a brace. Logs nothing.
[[nodiscard]] int32_t UserIdIsInvalid(const std::string& userId);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_INPUTCHECK_H_
