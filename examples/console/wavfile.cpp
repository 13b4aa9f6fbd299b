#include "wavfile.h"

#include <algorithm>

namespace {

constexpr uint32_t kHeaderSize = 44, kMost = UINT32_MAX - kHeaderSize;

void write(std::ostream& file, uint32_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) file.put(static_cast<char>(value >> (8 * i)));
}

}  // namespace

void WavFile::onAudioData(const std::string& /*userId*/, uint64_t pts, int sampleRate, int channels,
                          const uint8_t* data, unsigned len) {
  const auto rate = static_cast<uint32_t>(sampleRate);
  const uint32_t bytesPerSample = 2 * static_cast<uint32_t>(channels);
  if (!begin_) begin_ = pts;
  const uint64_t due =
      (std::max(pts, *begin_) - *begin_) / static_cast<uint64_t>(clock_) * rate / 1000 * bytesPerSample;
  const uint32_t pause = rate / 10 * bytesPerSample;  // Less is no more than an uneven clock.
  if (due > uint64_t{written_} + pause) written_ = static_cast<uint32_t>(std::min<uint64_t>(due, kMost));
  if (len > kMost - written_) file_.setstate(std::ios::failbit);
  file_.seekp(kHeaderSize + written_);
  file_.write(reinterpret_cast<const char*>(data), len);
  if (!file_.save()) return;  // The header holds for what is there.
  written_ += len;
  file_.seekp(0);
  file_ << "RIFF";
  write(file_, kHeaderSize - 8 + written_, 4);
  file_ << "WAVEfmt ";
  write(file_, 16, 4);  // The size of what follows.
  write(file_, 1, 2);   // PCM.
  write(file_, static_cast<uint32_t>(channels), 2);
  write(file_, rate, 4);
  write(file_, rate * bytesPerSample, 4);
  write(file_, bytesPerSample, 2);
  write(file_, 16, 2);  // Bits.
  file_ << "data";
  write(file_, written_, 4);
  file_.save();
}
