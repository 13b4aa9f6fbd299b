#include "wyl/mediaext/codecs/devicedecoding.h"

#include <utility>

#include "api/video/i420_buffer.h"
#include "third_party/libyuv/include/libyuv/convert.h"

namespace rtcimp {
namespace {

/// A device may keep some that later ones refer to.
constexpr int kMostWaiting = 4;

/// Null when the device has made something else than was asked for.
rtc::scoped_refptr<webrtc::I420Buffer> toI420(const AVFrame& frame) {
  const auto picture = webrtc::I420Buffer::Create(frame.width, frame.height);
  if (frame.format == AV_PIX_FMT_NV12) {
    libyuv::NV12ToI420(frame.data[0], frame.linesize[0], frame.data[1], frame.linesize[1], picture->MutableDataY(),
                       picture->StrideY(), picture->MutableDataU(), picture->StrideU(), picture->MutableDataV(),
                       picture->StrideV(), frame.width, frame.height);
    return picture;
  }
  if (frame.format != AV_PIX_FMT_YUV420P && frame.format != AV_PIX_FMT_YUVJ420P) return nullptr;
  return webrtc::I420Buffer::Copy(frame.width, frame.height, frame.data[0], frame.linesize[0], frame.data[1],
                                  frame.linesize[1], frame.data[2], frame.linesize[2]);
}

}  // namespace

std::unique_ptr<DeviceDecoding> DeviceDecoding::Open(const VideoDevice& device) {
  std::unique_ptr<DeviceDecoding> decoding(new DeviceDecoding);
  return decoding->open(device) ? std::move(decoding) : nullptr;
}

bool DeviceDecoding::open(const VideoDevice& device) {
  const AVCodec* const library = avcodec_find_decoder_by_name(device.decoder);
  codec_.reset(library ? avcodec_alloc_context3(library) : nullptr);
  if (!codec_) return false;
  if (device.memory != AV_HWDEVICE_TYPE_NONE) codec_->hw_device_ctx = MemoryOf(device).release();
  codec_->thread_count = 1;
  codec_->flags |= AV_CODEC_FLAG_LOW_DELAY;
  return avcodec_open2(codec_.get(), library, nullptr) >= 0;
}

std::optional<std::vector<webrtc::VideoFrame>> DeviceDecoding::decode(const webrtc::EncodedImage& image) {
  const Av<AVPacket> packet(av_packet_alloc());
  packet->data = const_cast<uint8_t*>(image.data());
  packet->size = static_cast<int>(image.size());
  packet->pts = image.Timestamp();
  if (avcodec_send_packet(codec_.get(), packet.get()) < 0) return std::nullopt;
  ++waiting_;

  std::vector<webrtc::VideoFrame> pictures;
  while (true) {
    Av<AVFrame> frame(av_frame_alloc());
    if (avcodec_receive_frame(codec_.get(), frame.get()) < 0) break;
    if (frame->hw_frames_ctx) {
      Av<AVFrame> here(av_frame_alloc());
      if (av_hwframe_transfer_data(here.get(), frame.get(), 0) < 0) return std::nullopt;
      here->pts = frame->pts;
      frame = std::move(here);
    }
    const auto picture = toI420(*frame);
    if (!picture) return std::nullopt;
    pictures.push_back(webrtc::VideoFrame::Builder()
                           .set_video_frame_buffer(picture)
                           .set_timestamp_rtp(static_cast<uint32_t>(frame->pts))
                           .build());
    --waiting_;
  }
  if (waiting_ > kMostWaiting) return std::nullopt;
  return pictures;
}

}  // namespace rtcimp
