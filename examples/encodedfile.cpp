#include "encodedfile.h"

#include <fstream>
#include <iterator>

namespace {

/// Where the next part begins, with its start code: 0 0 1, or 0 0 0 1.
size_t nextStart(const std::vector<uint8_t>& bytes, size_t from) {
  for (size_t i = from; i + 3 < bytes.size(); ++i) {
    if (bytes[i] == 0 && bytes[i + 1] == 0 && bytes[i + 2] == 1) return i > 0 && bytes[i - 1] == 0 ? i - 1 : i;
  }
  return bytes.size();
}

size_t codeLength(const std::vector<uint8_t>& bytes, size_t start) { return bytes[start + 2] == 1 ? 3 : 4; }

/// What a part of a picture is, as its first bytes say.
struct Part {
  bool isSlice;
  bool isFirstSlice;
  bool isSuffix;  // It belongs to the slices before it.
};

Part describe(const std::vector<uint8_t>& bytes, size_t start, size_t end, bool isH265) {
  const int type = isH265 ? (bytes[start] >> 1) & 0x3f : bytes[start] & 0x1f;
  const bool isSlice = isH265 ? type < 32 : type == 1 || type == 5;
  const size_t header = isH265 ? 2 : 1;
  return {.isSlice = isSlice,
          .isFirstSlice = isSlice && start + header < end && (bytes[start + header] & 0x80) != 0,
          .isSuffix = isH265 && type == 40};
}

}  // namespace

EncodedFile::EncodedFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  bytes_.assign(std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>());

  size_t picture = nextStart(bytes_, 0);
  if (picture < bytes_.size()) {
    const uint8_t first = bytes_[picture + codeLength(bytes_, picture)];
    isH265_ = first == 0x40 || first == 0x46;  // Neither begins H.264.
  }
  bool hasSlice = false;  // The parts behind the last slice of a picture belong to the next one.
  for (size_t part = picture; part < bytes_.size();) {
    const size_t content = part + codeLength(bytes_, part);
    const size_t end = nextStart(bytes_, content);
    const Part about = describe(bytes_, content, end, isH265_);
    if (hasSlice && (about.isFirstSlice || !about.isSlice) && !about.isSuffix) {
      pictures_.emplace_back(&bytes_[picture], part - picture);
      picture = part;
      hasSlice = false;
    }
    hasSlice = hasSlice || about.isSlice;
    part = end;
  }
  if (hasSlice) pictures_.emplace_back(&bytes_[picture], bytes_.size() - picture);
}
