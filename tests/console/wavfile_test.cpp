#include "examples/console/wavfile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "tests/support/folder.h"

namespace {

TEST(WavFileTest, HasSilenceWhileNobodySpeaks) {
  constexpr int kRate = 8000, kSecond = 2 * kRate, kHeader = 44;
  const wyltest::Folder folder;
  const std::string path = folder.path("voice.wav");
  const std::string word(kSecond / 100, 'x');
  const auto hears = [&](WavFile& file, uint64_t pts) {
    file.onAudioData("anna", pts, kRate, /*channels=*/1, reinterpret_cast<const uint8_t*>(word.data()),
                     static_cast<unsigned>(word.size()));
  };
  WavFile file(path, /*whenCut=*/nullptr, WavFile::Clock::nanoseconds);
  for (const uint64_t ms : {7000, 7011, 9000}) hears(file, ms * 1'000'000);

  std::ifstream written(path, std::ios::binary);
  const std::string all((std::istreambuf_iterator<char>(written)), {});
  EXPECT_EQ(all.substr(kHeader), word + word + std::string(2 * kSecond - 2 * word.size(), '\0') + word);
}

}  // namespace
