#ifndef EXAMPLES_CONSOLE_WAVFILE_H_
#define EXAMPLES_CONSOLE_WAVFILE_H_

#include <cstdint>
#include <optional>
#include <string>

#include "../growingfile.h"
#include "wyl/iaudiodatalistener.h"
#include "wyl/iaudioexport.h"

/// Writes the sound that it hears to a file, which is complete after every call. While nobody speaks, nothing comes:
/// then the file has silence. It ends with 4 GB.
class WavFile final : public qelv::wyl::IAudioDataListener, public qelv::wyl::IAudioExport::IListener {
 public:
  /// What `pts` counts, and how many of them are a millisecond.
  enum class Clock : uint64_t { milliseconds = 1, nanoseconds = 1'000'000 };

  WavFile(const std::string& path, GrowingFile::WhenCut whenCut, Clock clock) : file_(path, whenCut), clock_(clock) {}

  bool isOpen() const { return file_.good(); }

  void onAudioData(const std::string& userId, uint64_t pts, int sampleRate, int channels, const uint8_t* data,
                   unsigned len) override;

 private:
  void onAudioStreamOut(const std::string& userId, uint64_t timestamp, int sampleRate, int channels,
                        const uint8_t* data, uint32_t len) override {
    onAudioData(userId, timestamp, sampleRate, channels, data, len);
  }

  GrowingFile file_;
  const Clock clock_;
  std::optional<uint64_t> begin_;
  uint32_t written_ = 0;  // Bytes of sound.
};

#endif  // EXAMPLES_CONSOLE_WAVFILE_H_
