#include <algorithm>
#include <array>
#include <cctype>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include <jpeglib.h>

#include "wyl/fourcc.h"
#include "wyl/ivideorender.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using qelv::wyl::IVideoFrame;

bool endsWithBmp(std::string file) {
  std::transform(file.begin(), file.end(), file.begin(), [](unsigned char c) { return std::tolower(c); });
  return file.ends_with(".bmp");
}

std::vector<uint8_t> toBmp(const IVideoFrame& frame) {
  constexpr uint32_t kHeaderBytes = 58;  // With 4 zeros between the header and the pixels.
  const int stride = frame.width() * 4;
  const uint32_t pixelBytes = stride * frame.height();
  std::vector<uint8_t> file(kHeaderBytes + pixelBytes);
  const auto put = [&](size_t offset, uint32_t number) {
    for (int byte = 0; byte < 4; ++byte) file[offset + byte] = number >> (8 * byte);
  };
  put(0, 'B' | 'M' << 8);
  put(2, file.size());
  put(10, kHeaderBytes);
  put(14, 40);
  put(18, frame.width());
  put(22, -frame.height());  // The first row is the upper one.
  put(26, 1 | 32 << 16);     // Planes and bits per pixel.
  put(34, pixelBytes);
  const auto format = static_cast<uint32_t>(qelv::wyl::FourCC::ARGB);
  if (frame.ConvertToRGB(format, &file[kHeaderBytes], pixelBytes, stride) == 0) return {};
  return file;
}

/// The rows of a plane that the encoder reads at once, in its full blocks: where the picture ends, its edge is
/// repeated.
class Rows {
 public:
  Rows(const uint8_t* plane, int stride, int width, int height, int count)
      : plane_(plane),
        stride_(stride ? stride : width),
        width_(width),
        height_(height),
        fullWidth_((width + count - 1) / count * count),
        bytes_(static_cast<size_t>(fullWidth_) * count) {
    for (int row = 0; row < count; ++row) rows_.push_back(&bytes_[static_cast<size_t>(row) * fullWidth_]);
  }

  JSAMPARRAY read(int band) {
    const int count = static_cast<int>(rows_.size());
    for (int row = 0; row < count; ++row) {
      const uint8_t* const from = plane_ + static_cast<ptrdiff_t>(std::min(band * count + row, height_ - 1)) * stride_;
      std::fill(std::copy_n(from, width_, rows_[row]), rows_[row] + fullWidth_, from[width_ - 1]);
    }
    return rows_.data();
  }

 private:
  const uint8_t* const plane_;
  const int stride_, width_, height_, fullWidth_;
  std::vector<uint8_t> bytes_;
  std::vector<uint8_t*> rows_;
};

/// libjpeg's encoder. Its own way to handle errors is to end the process; this one jumps back.
struct JpegEncoder {
  JpegEncoder() {
    info.err = jpeg_std_error(&errors);
    info.client_data = this;
    errors.output_message = [](j_common_ptr) {};
    errors.error_exit = [](j_common_ptr info) {
      std::longjmp(static_cast<JpegEncoder*>(info->client_data)->failed, 1);
    };
  }
  ~JpegEncoder() {
    jpeg_destroy_compress(&info);
    std::free(bytes);
  }
  JpegEncoder(const JpegEncoder&) = delete;
  JpegEncoder& operator=(const JpegEncoder&) = delete;

  jpeg_compress_struct info{};
  jpeg_error_mgr errors{};
  std::jmp_buf failed{};
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
};

/// Nothing in here may need a destructor: an error jumps over it.
bool encode(JpegEncoder& encoder, std::array<Rows, 3>& planes, int width, int height, int quality) {
  if (setjmp(encoder.failed) != 0) return false;
  jpeg_compress_struct& info = encoder.info;
  jpeg_create_compress(&info);
  jpeg_mem_dest(&info, &encoder.bytes, &encoder.size);
  info.image_width = width;
  info.image_height = height;
  info.input_components = 3;
  info.in_color_space = JCS_YCbCr;
  jpeg_set_defaults(&info);  // Colours in half the width and height, as in the frame.
  jpeg_set_quality(&info, quality, TRUE);
  info.raw_data_in = TRUE;
  info.dct_method = JDCT_IFAST;

  jpeg_start_compress(&info, TRUE);
  for (int band = 0; band * 16 < height; ++band) {
    JSAMPARRAY rows[] = {planes[0].read(band), planes[1].read(band), planes[2].read(band)};
    jpeg_write_raw_data(&info, rows, 16);
  }
  jpeg_finish_compress(&info);
  return true;
}

std::vector<uint8_t> toJpeg(const IVideoFrame& frame, int quality) {
  const int width = frame.width(), height = frame.height(), halfWidth = (width + 1) / 2, halfHeight = (height + 1) / 2;
  std::array<Rows, 3> planes{Rows(frame.dataY(), frame.strideY(), width, height, 16),
                             Rows(frame.dataU(), frame.strideU(), halfWidth, halfHeight, 8),
                             Rows(frame.dataV(), frame.strideV(), halfWidth, halfHeight, 8)};
  JpegEncoder encoder;
  if (!encode(encoder, planes, width, height, quality)) return {};
  return {encoder.bytes, encoder.bytes + encoder.size};
}

bool write(const std::string& path, const std::vector<uint8_t>& bytes) {
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  file.close();
  return file.good();
}

int save(const IVideoFrame& frame, const std::string& file, int quality) {
  const std::vector<uint8_t> bytes = endsWithBmp(file) ? toBmp(frame) : toJpeg(frame, quality);
  if (!bytes.empty() && write(file, bytes)) return WYL_Success;
  WYL_LOG(ERROR) << "filename: " << file << ",bytes=" << bytes.size();
  return WYL_Error_Invalid_Arg;
}

}  // namespace
}  // namespace rtcimp

namespace qelv::wyl {

int IVideoRender::Save2Image(const IVideoFrame* frame, const std::string& file, int quality) {
  if (!frame || frame->width() <= 0 || frame->height() <= 0 || file.empty()) {
    WYL_LOG(WARNING) << "frame is null or filename is null.";
    return WYL_Error_Invalid_Arg;
  }
  if (frame->dataY()) return rtcimp::save(*frame, file, quality);
  const std::unique_ptr<IVideoFrame> withPlanes(frame->CopyRange(0, 0, frame->width(), frame->height()));
  return withPlanes && withPlanes->dataY() ? rtcimp::save(*withPlanes, file, quality) : WYL_Error_Invalid_Arg;
}

}  // namespace qelv::wyl
