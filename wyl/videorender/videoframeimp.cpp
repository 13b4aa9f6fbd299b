#include "wyl/videorender/videoframeimp.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>

#include "rtc_base/time_utils.h"
#include "third_party/libyuv/include/libyuv/convert.h"
#include "third_party/libyuv/include/libyuv/convert_from.h"
#include "third_party/libyuv/include/libyuv/scale.h"
#include "wyl/engineframe.h"
#include "wyl/fourcc.h"
#include "wyl/log/log.h"
#include "wyl/videorender/pixelformat.h"
#include "wyl/wylcommon/values/longestside.h"

namespace rtcimp {
namespace {

using Picture = webrtc::I420BufferInterface;

bool isPossibleSize(int64_t width, int64_t height) {
  return width > 0 && height > 0 && width <= kLongestSide && height <= kLongestSide;
}

/// A rectangle of a picture, and where its colours begin.
struct Cut {
  int x, y, width, height;
  int colourX = x / 2, colourY = y / 2;
};

/// The largest one in the middle with the proportions of a size.
Cut middle(const Picture& picture, int64_t width, int64_t height) {
  int cutWidth = picture.width(), cutHeight = picture.height();
  if (cutWidth * height > cutHeight * width) {
    cutWidth = std::max<int>(cutHeight * width / height / 2 * 2, 1);
  } else {
    cutHeight = std::max<int>(cutWidth * height / width, 1);
  }
  return {(picture.width() - cutWidth) / 4 * 2, (picture.height() - cutHeight) / 4 * 2, cutWidth, cutHeight};
}

/// Fills `to`; that is a plain copy when the cut has its size.
void scale(const Picture& from, const Cut& cut, webrtc::I420Buffer& to, libyuv::FilterMode filter) {
  libyuv::I420Scale(from.DataY() + cut.y * from.StrideY() + cut.x, from.StrideY(),
                    from.DataU() + cut.colourY * from.StrideU() + cut.colourX, from.StrideU(),
                    from.DataV() + cut.colourY * from.StrideV() + cut.colourX, from.StrideV(), cut.width, cut.height,
                    to.MutableDataY(), to.StrideY(), to.MutableDataU(), to.StrideU(), to.MutableDataV(), to.StrideV(),
                    to.width(), to.height(), filter);
}

/// Null when the engine cannot read it, as with a texture that is gone.
rtc::scoped_refptr<Picture> pictureOf(const webrtc::VideoFrame& frame) { return frame.video_frame_buffer()->ToI420(); }

/// Without a `size`, the picture is complete.
VideoFrameImp* createFrame(uint32_t fourcc, const uint8_t* data, std::optional<size_t> size, const uint8_t* uvData,
                           uint32_t srcWidth, uint32_t srcHeight, uint32_t width, uint32_t height) {
  const bool isValid = data && isPossibleSize(srcWidth, srcHeight) && isPossibleSize(width, height) &&
                       width <= srcWidth && height <= srcHeight;
  const size_t needed = isValid ? pictureBytes(fourcc, static_cast<int>(srcWidth), static_cast<int>(srcHeight)) : 0;
  const size_t available = size.value_or(needed);
  if (needed == 0 || available < needed) {
    WYL_LOG(ERROR) << "no picture: fourcc=" << fourcc << ",size=" << available << ",srcWidth=" << srcWidth
                   << ",srcHeight=" << srcHeight << ",width=" << width << ",height=" << height;
    return nullptr;
  }

  auto frame = std::make_unique<VideoFrameImp>(width, height, rtc::TimeMicros(), webrtc::kVideoRotation_0);
  uint8_t *y = frame->mutableDataY(), *u = frame->mutableDataU(), *v = frame->mutableDataV();
  const int result =
      uvData ? libyuv::NV12ToI420(data, srcWidth, uvData, (srcWidth + 1) / 2 * 2, y, frame->strideY(), u,
                                  frame->strideU(), v, frame->strideV(), width, height)
             : libyuv::ConvertToI420(data, available, y, frame->strideY(), u, frame->strideU(), v, frame->strideV(), 0,
                                     0, srcWidth, srcHeight, width, height, libyuv::kRotate0, fourcc);
  if (result == 0) return frame.release();
  WYL_LOG(ERROR) << "the picture cannot be read: fourcc=" << fourcc << ",result=" << result;
  return nullptr;
}

}  // namespace

VideoFrameImp::VideoFrameImp(const webrtc::VideoFrame& frame)
    : frame_(frame), planes_(frame_.video_frame_buffer()->GetI420()) {}

VideoFrameImp::VideoFrameImp(int width, int height, int64_t timestampUs, webrtc::VideoRotation rotation)
    : VideoFrameImp(new OwnPicture(width, height), timestampUs, rotation) {
  webrtc::I420Buffer::SetBlack(own_);
}

VideoFrameImp::VideoFrameImp(OwnPicture* picture, int64_t timestampUs, webrtc::VideoRotation rotation)
    : frame_(rtc::scoped_refptr<webrtc::VideoFrameBuffer>(picture), rotation, timestampUs),
      planes_(picture),
      own_(picture) {}

int VideoFrameImp::ConvertToRGB(uint32_t fourcc, uint8_t* buffer, size_t bufferSize, int stride) const {
  const size_t rowBytes = std::abs(static_cast<int64_t>(stride)), needed = rowBytes * height();
  if (bufferSize < needed) return static_cast<int>(needed);

  const auto picture = pictureOf(frame_);
  const bool isPacked = packedPixelBytes(fourcc) != 0;
  uint8_t* const firstRow = stride < 0 ? buffer + needed - rowBytes : buffer;
  if (!picture || !isPacked || rowBytes < pictureBytes(fourcc, width(), /*height=*/1) ||
      libyuv::ConvertFromI420(picture->DataY(), picture->StrideY(), picture->DataU(), picture->StrideU(),
                              picture->DataV(), picture->StrideV(), firstRow, stride, width(), height(), fourcc) != 0) {
    WYL_LOG(ERROR) << "RGB type not supported: " << fourcc << ",stride=" << stride;
    return 0;
  }
  return static_cast<int>(needed);
}

qelv::wyl::IVideoFrame* VideoFrameImp::CopyRange(int x, int y, int w, int h) const {
  const bool isInside = x >= 0 && y >= 0 && w > 0 && h > 0 && w <= width() - x && h <= height() - y;
  const auto picture = isInside ? pictureOf(frame_) : nullptr;
  if (!picture) {
    WYL_LOG_OF(this, INFO) << "x,y,w,h=" << x << "," << y << "," << w << "," << h << "," << width() << "," << height();
    return nullptr;
  }
  // Colours are shared by two columns and rows: an odd cut begins with the next ones, if there are enough of them.
  const Cut cut{x,
                y,
                w,
                h,
                std::min((x + 1) / 2, picture->ChromaWidth() - (w + 1) / 2),
                std::min((y + 1) / 2, picture->ChromaHeight() - (h + 1) / 2)};
  auto* const copy = new VideoFrameImp(new OwnPicture(w, h), timestampUs(), webrtc::kVideoRotation_0);
  scale(*picture, cut, *copy->own_, libyuv::kFilterNone);
  return copy;
}

qelv::wyl::IVideoFrame* VideoFrameImp::Stretch(int width, int height, bool interpolate, bool crop) const {
  const auto picture = isPossibleSize(width, height) ? pictureOf(frame_) : nullptr;
  if (!picture) {
    WYL_LOG_OF(this, ERROR) << "not possible: width=" << width << ",height=" << height;
    return nullptr;
  }
  const Cut cut = crop ? middle(*picture, width, height) : Cut{0, 0, picture->width(), picture->height()};
  auto* const stretched = new VideoFrameImp(new OwnPicture(width, height), timestampUs(), frame_.rotation());
  scale(*picture, cut, *stretched->own_, interpolate ? libyuv::kFilterBox : libyuv::kFilterNone);
  return stretched;
}

webrtc::I420Buffer& VideoFrameImp::own() {
  if (own_ && own_->HasOneRef()) return *own_;
  auto* const copy = new OwnPicture(width(), height());
  scale(*planes_, {0, 0, width(), height()}, *copy, libyuv::kFilterNone);
  frame_.set_video_frame_buffer(rtc::scoped_refptr<webrtc::VideoFrameBuffer>(copy));
  planes_ = own_ = copy;
  return *copy;
}

}  // namespace rtcimp

namespace qelv::wyl {

IVideoFrame* IVideoFrame::CreateFrame(uint32_t fourcc, const uint8_t* data, int size, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t width, uint32_t height) {
  return rtcimp::createFrame(fourcc, data, static_cast<size_t>(std::max(size, 0)), nullptr, srcWidth, srcHeight, width,
                             height);
}

IVideoFrame* IVideoFrame::CreateFrame(uint32_t fourcc, const uint8_t* data, const uint8_t* uvData, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t width, uint32_t height) {
  const uint8_t* const colours = fourcc == static_cast<uint32_t>(FourCC::NV12) ? uvData : nullptr;
  return rtcimp::createFrame(fourcc, data, std::nullopt, colours, srcWidth, srcHeight, width, height);
}

const IVideoFrame* IVideoFrame::getBlackFrame() {
  // Never destroyed: threads may show it until the very end of the process.
  static const auto* const black = new rtcimp::VideoFrameImp(160, 120, 0, webrtc::kVideoRotation_0);
  return black;
}

IVideoFrame* toVideoFrame(const webrtc::VideoFrame& frame) { return new rtcimp::VideoFrameImp(frame); }

}  // namespace qelv::wyl
