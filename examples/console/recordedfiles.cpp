#include "recordedfiles.h"

#include <algorithm>
#include <string_view>

using qelv::wyl::VideoCodec;

namespace {

/// By how a key frame begins. Of other pictures, only whether they have a start code counts. So has H.265, which is
/// written in the same way.
VideoCodec codecOf(std::string_view picture) {
  using namespace std::string_view_literals;
  if (picture.starts_with("\0\0\1"sv) || picture.starts_with("\0\0\0\1"sv)) return VideoCodec::h264;
  return picture.substr(std::min<size_t>(3, picture.size())).starts_with("\x9d\x01\x2a"sv) ? VideoCodec::vp8
                                                                                           : VideoCodec::vp9;
}

}  // namespace

void RecordedFiles::onVideoFrame(const std::string& /*recorderId*/, uint32_t timestamp, int width, int height,
                                 bool isKeyFrame, const uint8_t* data, int length) {
  const VideoCodec codec = codecOf({reinterpret_cast<const char*>(data), static_cast<size_t>(length)});
  video_.onEncodedFrame(codec, timestamp, isKeyFrame, static_cast<uint32_t>(width), static_cast<uint32_t>(height), data,
                        length);
}

void RecordedFiles::onAudioFrame(const std::string& recorderId, uint64_t pts, int sampleRate, int channels,
                                 const uint8_t* data, unsigned length) {
  sound_.onAudioData(recorderId, pts, sampleRate, channels, data, length);
}
