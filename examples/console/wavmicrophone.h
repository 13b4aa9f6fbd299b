#ifndef EXAMPLES_CONSOLE_WAVMICROPHONE_H_
#define EXAMPLES_CONSOLE_WAVMICROPHONE_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/audiointerface.h"

/// Says what is in a WAV file, over and over, in place of the microphone.
class WavMicrophone final : public qelv::wyl::AudioInInterface {
 public:
  explicit WavMicrophone(const std::string& path);

  /// Whether the file has 16-bit samples.
  bool isOpen() const { return !sound_.empty(); }

 private:
  int GetFormat(int* sampleRate, int* channels, int* durationMs) override;
  int ReadData(int sampleRate, int channels, void* buffer, int length) override;

  int sampleRate_ = 0, channels_ = 0;
  std::vector<char> sound_;
  size_t position_ = 0;
};

#endif  // EXAMPLES_CONSOLE_WAVMICROPHONE_H_
