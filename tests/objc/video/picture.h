#ifndef TESTS_OBJC_VIDEO_PICTURE_H_
#define TESTS_OBJC_VIDEO_PICTURE_H_

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "wyl/fourcc.h"
#include "wyl/ivideoframe.h"

namespace wyltest {

/// The quarters of a picture, clockwise from the upper left one, as 0xRRGGBB.
using Quarters = std::array<uint32_t, 4>;

constexpr uint32_t kGreen = 0x00c000, kRed = 0xff0000, kBlue = 0x0000c0, kWhite = 0xffffff, kBlack = 0;
constexpr Quarters kFourColours{kGreen, kBlue, kWhite, kBlack};

inline std::unique_ptr<qelv::wyl::IVideoFrame> picture(int width, int height, const Quarters& quarters) {
  std::vector<uint32_t> pixels;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const bool isRight = x >= width / 2, isLower = y >= height / 2;
      pixels.push_back(quarters[isLower ? 3 - isRight : isRight]);
    }
  }
  return std::unique_ptr<qelv::wyl::IVideoFrame>(qelv::wyl::IVideoFrame::CreateFrame(
      static_cast<uint32_t>(qelv::wyl::FourCC::ARGB), reinterpret_cast<const uint8_t*>(pixels.data()),
      static_cast<int>(pixels.size() * sizeof(uint32_t)), width, height, width, height));
}

inline std::unique_ptr<qelv::wyl::IVideoFrame> picture(int width, int height, uint32_t colour) {
  return picture(width, height, {colour, colour, colour, colour});
}

}  // namespace wyltest

#endif  // TESTS_OBJC_VIDEO_PICTURE_H_
