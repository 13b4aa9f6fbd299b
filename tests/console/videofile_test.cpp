#include "examples/videofile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "tests/support/folder.h"

namespace {

using qelv::wyl::VideoCodec;

TEST(VideoFileTest, GoesOnForDaysAndEndsWithItsCodec) {
  constexpr int kHeader = 32, kPictureHeader = 12;
  constexpr uint32_t kHours = 0x60000000;  // Five, and some minutes.
  static bool isCut;
  isCut = false;
  const wyltest::Folder folder;
  const std::string path = folder.path("film.ivf");
  VideoFile file(path, [](const std::string&) { isCut = true; });
  const auto sees = [&](VideoCodec codec, uint32_t timestamp) {
    const uint8_t picture = 0;
    file.onEncodedFrame(codec, timestamp, /*isKeyFrame=*/true, 320, 240, &picture, sizeof(picture));
  };
  for (uint32_t i = 0; i < 4; ++i) sees(VideoCodec::vp8, 1000 + i * kHours);
  uint64_t time = 0;
  std::ifstream(path, std::ios::binary)
      .seekg(kHeader + 3 * (kPictureHeader + 1) + 4)
      .read(reinterpret_cast<char*>(&time), sizeof(time));
  EXPECT_EQ(time, 3ull * kHours);

  EXPECT_FALSE(isCut);
  const auto size = std::filesystem::file_size(path);
  sees(VideoCodec::h264, 0);
  EXPECT_TRUE(isCut);
  EXPECT_EQ(std::filesystem::file_size(path), size);
}

}  // namespace
