#include "wyl/wylcommon/module/inputcheck.h"

#include <string>

#include "absl/strings/str_cat.h"

namespace rtcimp {
namespace {

template <typename Number>
std::string outOfRange(Number value, Number minimum, Number maximum) {
  return absl::StrCat("Input value out of range.val = ", value, ", it must between ", minimum, " to ", maximum, " .");
}

}  // namespace

int32_t InputStringArgValid(const std::string& text) {
  return WYL_CHECKED(!text.empty(), INFO, "Input string is invalid, it's empty.");
}

int32_t InputStringArgValid(const std::string& first, const std::string& second) {
  return WYL_CHECKED(!first.empty() && !second.empty(), INFO, "Input string is invalid, it's empty.");
}

int32_t InputPointArgValid(const void* pointer) {
  return WYL_CHECKED(pointer, INFO, "Input point is invalid, it's NULL.");
}

int32_t InputPointArgValid(const void* pointer, int32_t flag) {
  return WYL_CHECKED(pointer && flag, INFO, "Input point is invalid, it's NULL.");
}

int32_t InputDeviceArgValid(const qelv::wyl::Device& device) {
  return WYL_CHECKED(!device.id.empty(), INFO, "Input Device is invalid.");
}

int32_t InputCameraTypeArgValid(qelv::wyl::CameraType type) {
  return WYL_CHECKED(type != qelv::wyl::CameraType::unknown, INFO, "Input CameraType is invalid. type = unknow");
}

int32_t InputValueRange(int32_t value, int32_t minimum, int32_t maximum) {
  return WYL_CHECKED(minimum <= value && value <= maximum, ERROR, outOfRange(value, minimum, maximum));
}

int32_t InputValueRange(float value, float minimum, float maximum) {
  return WYL_CHECKED(minimum <= value && value <= maximum, ERROR, outOfRange(value, minimum, maximum));
}

int32_t UserIdIsInvalid(const std::string& userId) {
  return userId.empty() || userId.find_first_of("{}") != std::string::npos ? WYL_Error_Invalid_Arg : WYL_Success;
}

}  // namespace rtcimp
