#ifndef TESTS_SUPPORT_PRETENDEDDEVICES_H_
#define TESTS_SUPPORT_PRETENDEDDEVICES_H_

#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "common_audio/wav_file.h"
#include "tests/support/folder.h"

namespace wyltest {

/// Two cameras and a beeping microphone for this process and those that it starts, on any machine.
class PretendedDevices {
 public:
  PretendedDevices() {
    std::vector<int16_t> beeps(48000);  // What goes on for long is taken for noise, and removed.
    for (size_t i = 0; i < beeps.size(); ++i) beeps[i] = static_cast<int16_t>(i / 9600 % 2 * (i % 120 * 100));
    const std::string file = folder_.path("beeps.wav");
    webrtc::WavWriter(file, /*sample_rate=*/48000, /*num_channels=*/1).WriteSamples(beeps.data(), beeps.size());
    setenv("WYL_MICROPHONE", file.c_str(), /*replace=*/1);
    setenv("WYL_CAMERA", "synthetic:2", /*replace=*/1);
  }
  ~PretendedDevices() {
    unsetenv("WYL_MICROPHONE");
    unsetenv("WYL_CAMERA");
  }

  PretendedDevices(const PretendedDevices&) = delete;
  PretendedDevices& operator=(const PretendedDevices&) = delete;

 private:
  const Folder folder_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_PRETENDEDDEVICES_H_
