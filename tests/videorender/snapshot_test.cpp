/*
 * Saves pictures with Save2Image and reads the files back. JPEGs are decoded by CreateFrame and
 * compared by look with the picture they came from, bitmaps are checked by their header fields and
 * corner pixels, and input that cannot be written must give WYL_Error_Invalid_Arg.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <memory>
#include <vector>

#include "tests/mediaext/handcamera.h"
#include "tests/support/folder.h"
#include "wyl/fourcc.h"
#include "wyl/ivideorender.h"
#include "wyl/videorender/videoframeimp.h"

namespace {

using qelv::wyl::FourCC;
using qelv::wyl::IVideoFrame;
using qelv::wyl::IVideoRender;
using rtcimp::VideoFrameImp;

std::vector<uint8_t> read(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Reads little-endian: the bytes 128, 2, 0, 0 give 128 + 2 * 256 = 640. The caller must make sure
// that four bytes follow from the offset on.
uint32_t number(const std::vector<uint8_t>& bytes, size_t offset) {
  return bytes[offset] | bytes[offset + 1] << 8 | bytes[offset + 2] << 16 | bytes[offset + 3] << 24;
}

TEST(SnapshotTest, WritesJpegsOfEverySize) {
  const wyltest::Folder folder;
  const std::string path = folder.path("picture.jpg");
  for (const auto& [width, height] : std::vector<std::pair<int, int>>{{640, 480}, {360, 640}, {854, 480}, {33, 9}}) {
    const VideoFrameImp frame(wyltest::quarteredFrame(width, height));
    ASSERT_EQ(IVideoRender::Save2Image(&frame, path, 90), WYL_Success);

    const std::vector<uint8_t> jpeg = read(path);
    const std::unique_ptr<IVideoFrame> seen(IVideoFrame::CreateFrame(
        static_cast<uint32_t>(FourCC::MJPG), jpeg.data(), static_cast<int>(jpeg.size()), width, height, width, height));
    ASSERT_TRUE(seen);
    EXPECT_EQ(wyltest::look(static_cast<VideoFrameImp&>(*seen).videoFrame()), wyltest::look(frame.videoFrame()));
  }
}

TEST(SnapshotTest, WritesBitmaps) {
  const wyltest::Folder folder;
  const VideoFrameImp frame(wyltest::quarteredFrame(640, 480));
  ASSERT_EQ(IVideoRender::Save2Image(&frame, folder.path("picture.BMP"), 0), WYL_Success);

  const std::vector<uint8_t> bitmap = read(folder.path("picture.BMP"));
  // 58 bytes of header and 640 * 480 pixels of four bytes: 58 + 1228800.
  ASSERT_EQ(bitmap.size(), 1228858);
  EXPECT_EQ(std::string(bitmap.begin(), bitmap.begin() + 2), "BM");
  EXPECT_EQ(number(bitmap, 2), bitmap.size());
  EXPECT_EQ(number(bitmap, 10), 58);
  EXPECT_EQ(number(bitmap, 18), 640);
  // A negative height means that the top row comes first, so the pixel at byte 58 is the upper
  // left one.
  EXPECT_EQ(static_cast<int32_t>(number(bitmap, 22)), -480);
  // Two 16-bit fields read as one: 1 plane in the low half, 32 bits per pixel in the high half.
  EXPECT_EQ(number(bitmap, 26), 0x200001);
  EXPECT_EQ(bitmap[58 + 3], 255);
  EXPECT_LT(bitmap[58], bitmap.end()[-4]);  // The first quarter is the dark one.
}

TEST(SnapshotTest, SaysWhatCannotBeWritten) {
  const wyltest::Folder folder;
  const IVideoFrame* const frame = IVideoFrame::getBlackFrame();
  EXPECT_EQ(IVideoRender::Save2Image(nullptr, folder.path("picture.jpg"), 90), WYL_Error_Invalid_Arg);
  EXPECT_EQ(IVideoRender::Save2Image(frame, "", 90), WYL_Error_Invalid_Arg);
  EXPECT_EQ(IVideoRender::Save2Image(frame, folder.path("missing/picture.jpg"), 90), WYL_Error_Invalid_Arg);
  // This device opens but refuses every write for lack of space, so a failure after opening must
  // be reported too.
  EXPECT_EQ(IVideoRender::Save2Image(frame, "/dev/full", 90), WYL_Error_Invalid_Arg);
}

}  // namespace
