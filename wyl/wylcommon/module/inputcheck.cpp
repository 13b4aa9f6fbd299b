#include "wyl/wylcommon/module/inputcheck.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "absl/strings/str_cat.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"

/// A macro, because the log line begins with the name of the check.
#define CHECKED(valid, severity, complaint) \
  ((valid) ? WYL_Success : (WYL_LOG(severity) << (complaint), WYL_Error_Invalid_Arg))

namespace rtcimp {

using qelv::wyl::AnnotationToolType;

namespace {

constexpr CodecInst kCodecs[] = {
    {108, "L16", 16000, 320, 1, 256000}, {112, "L16", 16000, 320, 2, 256000}, {130, "L16", 44100, 882, 1, 512000},
    {131, "L16", 48000, 960, 1, 512000}, {135, "L16", 44100, 882, 2, 512000}, {136, "L16", 48000, 960, 2, 512000},
};

bool isSameFormat(const CodecInst& a, const CodecInst& b) {
  return a.pltype == b.pltype && a.plfreq == b.plfreq && a.pacsize == b.pacsize && a.channels == b.channels &&
         a.rate == b.rate;
}

bool isOneTool(AnnotationToolType type) {
  constexpr uint32_t kTools = 0x7fff;
  const auto bits = static_cast<uint32_t>(type);
  return std::has_single_bit(bits) && (bits & kTools) != 0;
}

template <typename Number>
std::string outOfRange(Number value, Number minimum, Number maximum) {
  return absl::StrCat("Input value out of range.val = ", value, ", it must between ", minimum, " to ", maximum, " .");
}

}  // namespace

int32_t InputStringArgValid(const std::string& text) {
  return CHECKED(!text.empty(), INFO, "Input string is invalid, it's empty.");
}

int32_t InputStringArgValid(const std::string& first, const std::string& second) {
  return CHECKED(!first.empty() && !second.empty(), INFO, "Input string is invalid, it's empty.");
}

int32_t InputPointArgValid(const void* pointer) { return CHECKED(pointer, INFO, "Input point is invalid, it's NULL."); }

int32_t InputPointArgValid(const void* pointer, int32_t flag) {
  return CHECKED(pointer && flag, INFO, "Input point is invalid, it's NULL.");
}

int32_t InputHandleArgValid(int64_t handle) {
  return CHECKED(handle != 0, INFO, "Input handle is invalid, it's zero.");
}

int32_t InputFilepathArgValid(const std::string& path) {
  return CHECKED(!path.empty(), ERROR, "Input filepath is invalid, it's empty.");
}

int32_t InputDeviceArgValid(const qelv::wyl::Device& device) {
  return CHECKED(!device.id.empty(), INFO, "Input Device is invalid.");
}

int32_t InputCameraTypeArgValid(qelv::wyl::CameraType type) {
  return CHECKED(type != qelv::wyl::CameraType::unknown, INFO, "Input CameraType is invalid. type = unknow");
}

int32_t InputCapabilityArgValid(const qelv::wyl::CameraCapability& capability) {
  return CHECKED(capability.width < 3840 && capability.height < 2160 && capability.maxFPS < 60, INFO,
                 "Input capability is invalid.");
}

int32_t InputCodecArgValid(const CodecInst& codec) {
  const bool known = std::any_of(std::begin(kCodecs), std::end(kCodecs),
                                 [&](const CodecInst& candidate) { return isSameFormat(candidate, codec); });
  return CHECKED(known, ERROR, "Input CodecInst is invalid, not supported.");
}

int32_t InputValueRange(int32_t value, int32_t minimum, int32_t maximum) {
  return CHECKED(minimum <= value && value <= maximum, ERROR, outOfRange(value, minimum, maximum));
}

int32_t InputValueRange(float value, float minimum, float maximum) {
  return CHECKED(minimum <= value && value <= maximum, ERROR, outOfRange(value, minimum, maximum));
}

int32_t InputAnnotationToolArgValid(AnnotationToolType type) {
  return CHECKED(isOneTool(type), ERROR, "Input Annotation type is invalid, not supported.");
}

int32_t InputAnnotationToolArgValid_OnlyOne(AnnotationToolType type) {
  return CHECKED(isOneTool(type), ERROR, "Input Annotation type is invalid, not supported.");
}

int32_t UserIdIsInvalid(const std::string& userId) {
  return userId.empty() || userId.find_first_of("{}") != std::string::npos ? WYL_Error_Invalid_Arg : WYL_Success;
}

}  // namespace rtcimp
