#include "wyl/wylbase/capture/videocapturerencoded.h"

#include <algorithm>

#include "api/make_ref_counted.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

constexpr int kLongestSide = 16384;  // As of other pictures: whoever shows it makes room for so much.

}  // namespace

int VideoCapturerEncoded::inputEncodedFrame(uint64_t pts, int width, int height, const uint8_t* data, size_t size) {
  if (!IsRunning()) return WYL_Error_Wrong_Status;
  const bool isSized = width > 0 && height > 0 && std::max(width, height) <= kLongestSide;
  if (!data || size == 0 || !isSized) return WYL_Error_Invalid_Arg;
  const bool isKey = isKeyFrame(codec_, {data, size});
  const EncodedFrameBuffer::Data copy = copyOf({data, size});
  webrtc::MutexLock lock(&frameLock_);
  decoder_->add(copy, isKey);
  const auto decoded = [decoder = decoder_, width, height] { return decoder->picture(width, height); };
  return deliver(pts,
                 rtc::make_ref_counted<EncodedFrameBuffer>(codec_, width, height, ++number_, isKey, copy, decoded));
}

}  // namespace rtcimp
