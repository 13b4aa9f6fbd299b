#include "videofile.h"

#include <utility>

using qelv::wyl::VideoCodec;

void VideoFile::onEncodedFrame(VideoCodec codec, uint32_t timestamp, bool isKeyFrame, uint32_t width, uint32_t height,
                               const uint8_t* data, int length) {
  const bool isFirst = !codec_;
  if (isFirst) {
    codec_ = codec;
    last_ = timestamp;
  }
  if (isKeyFrame && codec != codec_) file_.setstate(std::ios::failbit);
  time_ += static_cast<int32_t>(timestamp - std::exchange(last_, timestamp));  // It begins anew twice a day.
  if (codec == VideoCodec::vp8 || codec == VideoCodec::vp9) {
    if (isFirst) {
      file_ << "DKIF";
      write(0, 2);   // Version.
      write(32, 2);  // Size of this header.
      file_ << (codec == VideoCodec::vp9 ? "VP90" : "VP80");
      write(width, 2);
      write(height, 2);
      write(90000, 4);  // Times count so many a second.
      write(1, 4);
      write(0, 8);
    }
    write(static_cast<uint64_t>(length), 4);
    write(static_cast<uint64_t>(time_), 8);
  }
  file_.write(reinterpret_cast<const char*>(data), length);
  file_.save();
}

void VideoFile::write(uint64_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) file_.put(static_cast<char>(value >> (8 * i)));
}
