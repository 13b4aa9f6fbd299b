/*
 * Checks how frames are cut, stretched, cloned, drawn on, converted to packed pixels and made from
 * raw bytes. Two kinds of picture make the results readable: quartered ones, which look() sums up
 * as a size and four digits, and numbered ones, where a sample tells its own row and column. New
 * frames arrive as raw pointers that the caller owns, or null when the request cannot be met, so
 * they go straight into a Frame.
 */
#include <gtest/gtest.h>

#include <memory>
#include <numeric>
#include <vector>

#include "tests/mediaext/handcamera.h"
#include "third_party/libyuv/include/libyuv/video_common.h"
#include "wyl/fourcc.h"
#include "wyl/videorender/videoframeimp.h"

namespace {

using qelv::wyl::FourCC;
using qelv::wyl::IVideoFrame;
using rtcimp::VideoFrameImp;
using wyltest::look;
using wyltest::quarteredFrame;

using Frame = std::unique_ptr<IVideoFrame>;

std::string lookOf(const Frame& frame) {
  return frame ? look(static_cast<VideoFrameImp&>(*frame).videoFrame()) : "none";
}

Frame create(FourCC format, const std::vector<uint8_t>& bytes, int srcWidth, int srcHeight, int width, int height) {
  return Frame(IVideoFrame::CreateFrame(static_cast<uint32_t>(format), bytes.data(), static_cast<int>(bytes.size()),
                                        srcWidth, srcHeight, width, height));
}

/// A picture whose columns and rows can be told apart in every plane.
VideoFrameImp numberedFrame(int width, int height) {
  // Time 7 and rotation 90 are there for the tests to find again in copies.
  VideoFrameImp frame(width, height, 7, webrtc::kVideoRotation_90);
  const auto number = [](uint8_t* plane, int stride, int width, int height) {
    for (int y = 0; y < height; ++y) {
      // Sample 22 is row 2, column 2. The numbers stay unique up to ten columns.
      for (int x = 0; x < width; ++x) plane[y * stride + x] = 10 * y + x;
    }
  };
  number(frame.mutableDataY(), frame.strideY(), width, height);
  number(frame.mutableDataU(), frame.strideU(), (width + 1) / 2, (height + 1) / 2);
  number(frame.mutableDataV(), frame.strideV(), (width + 1) / 2, (height + 1) / 2);
  return frame;
}

TEST(VideoFrameTest, CutsKeepEachPixelWithItsColour) {
  const VideoFrameImp frame = numberedFrame(6, 5);
  // A cut from an odd column or row starts at the next colour if enough remain: 1,1 begins at U
  // column 1, row 1, which is 11. For the last cut, rounding column 5 up gives 3, past the three
  // columns there are, so it starts at 2 and reads 22.
  const struct {
    int x, y, w, h, firstY, firstU;
  } cuts[] = {
      {0, 0, 6, 5, 0, 0},   {2, 2, 4, 2, 22, 11}, {1, 1, 2, 2, 11, 11},
      {1, 0, 5, 1, 1, 0},  // Five columns need all three colours: none is left after a later start.
      {5, 4, 1, 1, 45, 22},
  };
  for (const auto& cut : cuts) {
    const Frame copy(frame.CopyRange(cut.x, cut.y, cut.w, cut.h));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->width(), cut.w);
    EXPECT_EQ(copy->dataY()[0], cut.firstY) << cut.x << "," << cut.y;
    EXPECT_EQ(copy->dataU()[0], cut.firstU) << cut.x << "," << cut.y;
    EXPECT_EQ(copy->timestampUs(), 7);
  }
  // 1 + INT_MAX does not fit an int, so the bounds must be checked without forming that sum.
  for (const auto& [x, y, w, h] :
       std::vector<std::array<int, 4>>{{-1, 0, 2, 2}, {0, 0, 7, 5}, {1, 0, INT_MAX, 2}, {0, 0, 0, 1}}) {
    EXPECT_FALSE(Frame(frame.CopyRange(x, y, w, h))) << x << "," << y << "," << w << "," << h;
  }
}

TEST(VideoFrameTest, StretchesWithOrWithoutItsEdges) {
  const VideoFrameImp frame(quarteredFrame(160, 90));
  EXPECT_EQ(lookOf(Frame(frame.Stretch(80, 60, true, false))), "80x60 1234");
  EXPECT_EQ(lookOf(Frame(frame.Stretch(80, 60, false, true))), "80x60 1234");
  // This shape asks for 90 / 2000 of a column, which must not round down to nothing. Left and
  // right then look alike, 1 above and 3 below.
  EXPECT_EQ(lookOf(Frame(frame.Stretch(1, 2000, true, true))), "1x2000 1133");  // The cut is one column wide.
  EXPECT_FALSE(Frame(frame.Stretch(0, 60, true, true)));
  EXPECT_FALSE(Frame(frame.Stretch(80, INT_MAX, true, true)));

  const VideoFrameImp lines = numberedFrame(8, 4);
  // Cutting 8x4 to a square drops two columns on each side: Y starts at column 2, U at column 1,
  // and nothing is scaled.
  const Frame middle(lines.Stretch(4, 4, false, true));
  EXPECT_EQ(middle->dataY()[0], 2);
  EXPECT_EQ(middle->dataU()[0], 1);
  EXPECT_EQ(middle->rotation(), 90);
}

TEST(VideoFrameTest, DrawingLeavesThePictureOfOthersAlone) {
  const webrtc::VideoFrame ofTheDecoder = quarteredFrame(16, 16);
  VideoFrameImp frame(ofTheDecoder);
  const uint8_t* const shared = frame.dataY();
  const Frame clone(frame.Clone());
  EXPECT_EQ(clone->dataY(), shared);

  frame.mutableDataY()[0] = 99;
  EXPECT_EQ(frame.dataY()[0], 99);
  // The first write gave the frame a buffer of its own, so asking again must not copy again.
  EXPECT_EQ(frame.mutableDataY(), frame.dataY());
  EXPECT_EQ(clone->dataY()[0], 50);
  EXPECT_EQ(ofTheDecoder.video_frame_buffer()->GetI420()->DataY()[0], 50);
}

TEST(VideoFrameTest, ConvertsToPackedPixelsWithinTheBuffer) {
  const VideoFrameImp frame(quarteredFrame(4, 2));
  // The result is the number of bytes needed, or 0 when refused: two rows of BG24 with a stride of
  // 20 take 40. An empty buffer merely asks for that number.
  const struct {
    const char* name;
    FourCC format;
    size_t size;
    int stride, result;
  } cases[] = {
      {"exact", FourCC::ARGB, 32, 16, 32},      {"upside down", FourCC::ARGB, 32, -16, 32},
      {"wide rows", FourCC::BG24, 40, 20, 40},  {"asks for the size", FourCC::ARGB, 0, 16, 32},
      {"rows overlap", FourCC::ARGB, 32, 8, 0}, {"planes do not fit", FourCC::I420, 32, 16, 0},
      {"compressed", FourCC::H264, 32, 16, 0},
  };
  for (const auto& [name, format, size, stride, result] : cases) {
    SCOPED_TRACE(name);
    std::vector<uint8_t> buffer(size);
    EXPECT_EQ(frame.ConvertToRGB(static_cast<uint32_t>(format), buffer.data(), buffer.size(), stride), result);
    if (result == 0 || size == 0) continue;
    // With a negative stride the lowest row is written first, so the top row starts at byte 16.
    const size_t upperLeft = stride > 0 ? 0 : 16;
    EXPECT_LT(buffer[upperLeft], 50);  // Dark, and brighter to the right.
    EXPECT_GT(buffer[upperLeft + 10], 80);
  }

  const VideoFrameImp oddOne(3, 1, 0, webrtc::kVideoRotation_0);  // Two pixels share their colours.
  std::vector<uint8_t> buffer(8);
  // Three pixels of two bytes would be 6, but YUY2 stores pairs in four bytes, so the row takes 8.
  EXPECT_EQ(oddOne.ConvertToRGB(static_cast<uint32_t>(FourCC::YUY2), buffer.data(), 6, 6), 0);
  EXPECT_EQ(oddOne.ConvertToRGB(static_cast<uint32_t>(FourCC::YUY2), buffer.data(), 8, 8), 8);
}

TEST(VideoFrameTest, IsMadeOfWhatAnApplicationHas) {
  const int width = 5, height = 3;  // Odd sizes have colours for one more column and row.
  const std::vector<uint8_t> bytes(60, 100);
  // I420 at 5x3 takes 15 bytes of Y and 3x2 each of U and V, 27 together. YUY2 takes three pairs
  // of four bytes per row, 36 in all.
  const struct {
    FourCC format;
    int size;
  } formats[] = {{FourCC::I420, 27},
                 {FourCC::NV12, 27},
                 {FourCC::YUY2, 36},
                 {FourCC{libyuv::FOURCC_YUYV}, 36},  // The same, as Linux calls it.
                 {FourCC{libyuv::FOURCC_I422}, 33},
                 {FourCC{libyuv::FOURCC_I444}, 45},
                 {FourCC{libyuv::FOURCC_I400}, 15},
                 {FourCC::ARGB, 60},
                 {FourCC::BG24, 45}};
  for (const auto& [name, size] : formats) {
    const FourCC format = name;
    SCOPED_TRACE(static_cast<uint32_t>(format));
    const auto ofSize = [&](int bytesThere, int w, int h) {
      return create(format, {bytes.begin(), bytes.begin() + bytesThere}, width, height, w, h);
    };
    const Frame whole = ofSize(size, width, height);
    ASSERT_TRUE(whole);
    // The tolerance is for the RGB formats, where grey 100 becomes about 16 + 100 * 219 / 255 =
    // 102.
    EXPECT_NEAR(whole->dataY()[14], 100, 5);
    EXPECT_TRUE(ofSize(size, 2, 2));
    EXPECT_FALSE(ofSize(size - 1, width, height));
    EXPECT_FALSE(ofSize(size, width + 1, height));
  }
  EXPECT_FALSE(create(FourCC::H264, bytes, width, height, width, height));
  EXPECT_FALSE(create(FourCC::MJPG, bytes, width, height, width, height));

  const std::vector<uint8_t> colours(12, 200);
  // No lengths are passed here, so the caller answers for them: 5x3 needs 12 bytes of colour, 3x2
  // pairs of U and V.
  const Frame twoPlanes(IVideoFrame::CreateFrame(static_cast<uint32_t>(FourCC::NV12), bytes.data(), colours.data(),
                                                 width, height, width, height));
  EXPECT_EQ(twoPlanes->dataY()[0], 100);
  EXPECT_EQ(twoPlanes->dataV()[5], 200);
}

}  // namespace
