#ifndef EXAMPLES_ENCODEDFILE_H_
#define EXAMPLES_ENCODEDFILE_H_

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "wyl/fourcc.h"

/// A file with H.264 or H.265 as encoders write it ("-f h264", "-f hevc"), picture by picture.
class EncodedFile {
 public:
  using Picture = std::span<const uint8_t>;

  explicit EncodedFile(const std::string& path);
  EncodedFile(EncodedFile&&) = default;

  /// Empty when the file is none.
  const std::vector<Picture>& pictures() const { return pictures_; }
  qelv::wyl::FourCC format() const { return isH265_ ? qelv::wyl::FourCC::H265 : qelv::wyl::FourCC::H264; }

 private:
  std::vector<uint8_t> bytes_;
  std::vector<Picture> pictures_;
  bool isH265_ = false;
};

#endif  // EXAMPLES_ENCODEDFILE_H_
