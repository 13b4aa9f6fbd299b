#include "wavmicrophone.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>

namespace {

uint32_t read(const std::vector<char>& bytes, size_t position, size_t size) {
  uint32_t value = 0;
  std::memcpy(&value, &bytes[position], size);
  return value;
}

}  // namespace

WavMicrophone::WavMicrophone(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  const std::vector<char> bytes((std::istreambuf_iterator<char>(file)), std::istreambuf_iterator<char>());
  constexpr size_t kChunkHeader = 8, kFormatSize = 16;
  for (size_t chunk = 12; chunk + kChunkHeader <= bytes.size();) {
    const size_t body = chunk + kChunkHeader;
    const size_t size = std::min<size_t>(read(bytes, chunk + 4, 4), bytes.size() - body);
    if (std::memcmp(&bytes[chunk], "fmt ", 4) == 0 && size >= kFormatSize) {
      const bool isKnown = read(bytes, body, 2) == 1 && read(bytes, body + 14, 2) == 16;
      if (!isKnown) return;
      channels_ = static_cast<int>(read(bytes, body + 2, 2));
      sampleRate_ = static_cast<int>(read(bytes, body + 4, 4));
    }
    if (std::memcmp(&bytes[chunk], "data", 4) == 0 && channels_ > 0) {
      sound_.assign(bytes.begin() + static_cast<std::ptrdiff_t>(body),
                    bytes.begin() + static_cast<std::ptrdiff_t>(body + size));
      return;
    }
    chunk = body + size + size % 2;
  }
}

int WavMicrophone::GetFormat(int* sampleRate, int* channels, int* durationMs) {
  *sampleRate = sampleRate_;
  *channels = channels_;
  *durationMs = 10;
  return 0;
}

int WavMicrophone::ReadData(int /*sampleRate*/, int /*channels*/, void* buffer, int length) {
  for (int i = 0; i < length; ++i) {
    static_cast<char*>(buffer)[i] = sound_[position_];
    position_ = (position_ + 1) % sound_.size();
  }
  return 1;
}
