#include "wyl/wylcommon/values/codecfacts.h"

#include <atomic>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using qelv::wyl::VideoCodec;

constinit std::atomic<int> payloadTypes[std::size(kVideoCodecs)] = {};  // By codec.

bool isKnown(VideoCodec codec) { return static_cast<size_t>(codec) < std::size(payloadTypes); }

}  // namespace

int getPayloadType(VideoCodec codec) {
  WYL_LOG(INFO) << "getPayloadType codec= " << static_cast<int>(codec);
  return isKnown(codec) ? payloadTypes[static_cast<size_t>(codec)].load() : 0;
}

void setPayloadType(VideoCodec codec, int payloadType) {
  if (isKnown(codec)) payloadTypes[static_cast<size_t>(codec)] = payloadType;
}

bool IsVideoCodecHWSupported(VideoCodec) { return false; }

}  // namespace rtcimp
