#include "wyl/wylcommon/offered/argumentchecks.h"

#include <algorithm>
#include <iterator>

#include "wyl/wylcommon/module/inputcheck.h"

namespace rtcimp {
namespace {

constexpr CodecInst kCodecs[] = {
    {108, "L16", 16000, 320, 1, 256000}, {112, "L16", 16000, 320, 2, 256000}, {130, "L16", 44100, 882, 1, 512000},
    {131, "L16", 48000, 960, 1, 512000}, {135, "L16", 44100, 882, 2, 512000}, {136, "L16", 48000, 960, 2, 512000},
};

bool isSameFormat(const CodecInst& a, const CodecInst& b) {
  return a.pltype == b.pltype && a.plfreq == b.plfreq && a.pacsize == b.pacsize && a.channels == b.channels &&
         a.rate == b.rate;
}

}  // namespace

int32_t InputHandleArgValid(int64_t handle) {
  return WYL_CHECKED(handle != 0, INFO, "Input handle is invalid, it's zero.");
}

int32_t InputFilepathArgValid(const std::string& path) {
  return WYL_CHECKED(!path.empty(), ERROR, "Input filepath is invalid, it's empty.");
}

int32_t InputCapabilityArgValid(const qelv::wyl::CameraCapability& capability) {
  return WYL_CHECKED(capability.width < 3840 && capability.height < 2160 && capability.maxFPS < 60, INFO,
                     "Input capability is invalid.");
}

int32_t InputCodecArgValid(const CodecInst& codec) {
  const bool known = std::any_of(std::begin(kCodecs), std::end(kCodecs),
                                 [&](const CodecInst& candidate) { return isSameFormat(candidate, codec); });
  return WYL_CHECKED(known, ERROR, "Input CodecInst is invalid, not supported.");
}

}  // namespace rtcimp
