#include "wyl/wylbase/capture/videocapturerencoded.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "api/make_ref_counted.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/values/longestside.h"

namespace rtcimp {
int VideoCapturerEncoded::inputEncodedFrame(uint64_t pts, int width, int height, const uint8_t* data, size_t size) {
  if (!IsRunning()) return WYL_Error_Wrong_Status;
  const bool isSized = width > 0 && height > 0 && std::max(width, height) <= kLongestSide;
  if (!data || size == 0 || !isSized) return WYL_Error_Invalid_Arg;
  const bool isKey = isKeyFrame(codec_, {data, size});
  std::vector<uint8_t> parameterSets = parameterSetsOf(codec_, {data, size});
  webrtc::MutexLock lock(&frameLock_);
  // Some films say them only once, and who begins to watch later, or has lost something, needs them, too.
  const bool isMissing = isKey && parameterSets.empty();
  const EncodedFrameBuffer::Data copy = copyOf({data, size}, isMissing ? parameterSets_ : std::vector<uint8_t>());
  if (!parameterSets.empty()) parameterSets_ = std::move(parameterSets);
  decoder_->add(copy, isKey);
  const auto decoded = [decoder = decoder_, width, height] { return decoder->picture(width, height); };
  return deliver(pts,
                 rtc::make_ref_counted<EncodedFrameBuffer>(codec_, width, height, ++number_, isKey, copy, decoded));
}

}  // namespace rtcimp
