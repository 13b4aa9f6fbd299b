#ifndef EXAMPLES_VIDEOFILE_H_
#define EXAMPLES_VIDEOFILE_H_

#include <cstdint>
#include <optional>
#include <string>

#include "growingfile.h"
#include "wyl/iencodedframelistener.h"

/// Writes a video as it arrives: H.264 and H.265 as they are, VP8 and VP9 as an IVF file. Players open both.
/// It ends when the video goes on in another codec: a file has one.
class VideoFile final : public qelv::wyl::IEncodedFrameListener {
 public:
  VideoFile(const std::string& path, GrowingFile::WhenCut whenCut) : file_(path, whenCut) {}

  bool isOpen() const { return file_.good(); }

  void onEncodedFrame(qelv::wyl::VideoCodec codec, uint32_t timestamp, bool isKeyFrame, uint32_t width, uint32_t height,
                      const uint8_t* data, int length) override;

 private:
  void write(uint64_t value, int bytes);

  GrowingFile file_;
  std::optional<qelv::wyl::VideoCodec> codec_;
  uint32_t last_ = 0;
  int64_t time_ = 0;
};

#endif  // EXAMPLES_VIDEOFILE_H_
