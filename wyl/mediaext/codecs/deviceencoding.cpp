#include "wyl/mediaext/codecs/deviceencoding.h"

#include <algorithm>
#include <chrono>
#include <initializer_list>
#include <thread>

#include "common_video/h264/h264_common.h"
#include "third_party/libyuv/include/libyuv/convert_from.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

constexpr int kPicturesPerKeyFrame = 7200;  // Others come when somebody asks.
constexpr int kLevel = 40;
constexpr int kPixelsOfLevel = 8192 * 16 * 16;

using webrtc::H264::NaluType;

constexpr auto kBetweenQuestions = std::chrono::milliseconds(1);
constexpr int kMostQuestions = 500;

bool has(const AVPacket& packet, std::initializer_list<NaluType> kinds) {
  const auto units = webrtc::H264::FindNaluIndices(packet.data, static_cast<size_t>(packet.size));
  return std::ranges::any_of(units, [&](const webrtc::H264::NaluIndex& unit) {
    return std::ranges::count(kinds, webrtc::H264::ParseNaluType(packet.data[unit.payload_start_offset])) > 0;
  });
}

}  // namespace

std::unique_ptr<DeviceEncoding> DeviceEncoding::Open(const VideoDevice& device, const Format& format) {
  std::unique_ptr<DeviceEncoding> encoding(new DeviceEncoding(format));
  return encoding->open(device) ? std::move(encoding) : nullptr;
}

bool DeviceEncoding::open(const VideoDevice& device) {
  const AVCodec* const library = avcodec_find_encoder_by_name(device.encoder);
  codec_.reset(library ? avcodec_alloc_context3(library) : nullptr);
  if (!codec_) return false;
  codec_->width = format_.width;
  codec_->height = format_.height;
  codec_->pix_fmt = device.pixels;
  codec_->time_base = {1, format_.picturesPerSecond};
  codec_->framerate = {format_.picturesPerSecond, 1};
  codec_->gop_size = kPicturesPerKeyFrame;
  codec_->max_b_frames = 0;
  codec_->qmin = 20;
  codec_->profile = FF_PROFILE_H264_HIGH;
  if (format_.width * format_.height <= kPixelsOfLevel) codec_->level = kLevel;
  codec_->thread_count = 1;
  codec_->bit_rate = codec_->rc_max_rate = format_.bitsPerSecond;
  codec_->rc_buffer_size = static_cast<int>(format_.bitsPerSecond * (format_.burst - 1));  // Comes on top of it.
  if (device.memory != AV_HWDEVICE_TYPE_NONE && !shareMemory(device)) return false;

  AVDictionary* options = nullptr;
  for (const auto& [name, value] : device.options) av_dict_set(&options, name, value, 0);
  const int result = avcodec_open2(codec_.get(), library, &options);
  av_dict_free(&options);
  if (result < 0) return false;
  parameterSets_.assign(codec_->extradata, codec_->extradata + codec_->extradata_size);
  return true;
}

bool DeviceEncoding::shareMemory(const VideoDevice& device) {
  const Av<AVBufferRef> memory = MemoryOf(device);
  Av<AVBufferRef> frames(memory ? av_hwframe_ctx_alloc(memory.get()) : nullptr);
  if (!frames) return false;
  auto& pool = *reinterpret_cast<AVHWFramesContext*>(frames->data);
  pool.format = device.pixels;
  pool.sw_format = AV_PIX_FMT_NV12;
  pool.width = format_.width;
  pool.height = format_.height;
  pool.initial_pool_size = 4;
  if (av_hwframe_ctx_init(frames.get()) < 0) return false;
  codec_->hw_frames_ctx = frames.release();
  return true;
}

std::optional<SentPicture> DeviceEncoding::encode(const webrtc::I420BufferInterface& picture, bool isKeyFrameWanted) {
  const Av<AVFrame> frame = toDevice(picture);
  if (!frame) return std::nullopt;
  frame->pts = pictures_++;
  frame->pict_type = isKeyFrameWanted ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
  if (const int result = avcodec_send_frame(codec_.get(), frame.get()); result < 0) {
    WYL_LOG_OF(this, ERROR) << "avcodec_send_frame failed. " << result;
    return std::nullopt;
  }

  while (const Av<AVPacket> packet = receive()) {
    if (has(*packet, {NaluType::kIdr, NaluType::kSlice})) return toSent(*packet);
    parameterSets_.assign(packet->data, packet->data + packet->size);
  }
  return std::nullopt;
}

Av<AVPacket> DeviceEncoding::receive() {
  Av<AVPacket> packet(av_packet_alloc());
  int result = avcodec_receive_packet(codec_.get(), packet.get());
  for (int i = 0; i < kMostQuestions && result == AVERROR(EAGAIN); ++i) {
    std::this_thread::sleep_for(kBetweenQuestions);  // Some devices cannot be waited for.
    result = avcodec_receive_packet(codec_.get(), packet.get());
  }
  if (result >= 0) return packet;
  WYL_LOG_OF(this, ERROR) << "avcodec_receive_packet failed. " << result;
  return nullptr;
}

/// Null when there is no memory for it.
Av<AVFrame> DeviceEncoding::toDevice(const webrtc::I420BufferInterface& picture) const {
  Av<AVFrame> frame(av_frame_alloc());
  frame->format = AV_PIX_FMT_NV12;
  frame->width = picture.width();
  frame->height = picture.height();
  if (av_frame_get_buffer(frame.get(), 0) < 0) return nullptr;
  libyuv::I420ToNV12(picture.DataY(), picture.StrideY(), picture.DataU(), picture.StrideU(), picture.DataV(),
                     picture.StrideV(), frame->data[0], frame->linesize[0], frame->data[1], frame->linesize[1],
                     picture.width(), picture.height());
  if (!codec_->hw_frames_ctx) return frame;

  Av<AVFrame> own(av_frame_alloc());
  const bool isThere = av_hwframe_get_buffer(codec_->hw_frames_ctx, own.get(), 0) >= 0 &&
                       av_hwframe_transfer_data(own.get(), frame.get(), 0) >= 0;
  return isThere ? std::move(own) : nullptr;
}

/// Receivers need the parameter sets with every key frame. Some devices put them out only once.
SentPicture DeviceEncoding::toSent(const AVPacket& packet) const {
  const bool isKeyFrame = (packet.flags & AV_PKT_FLAG_KEY) != 0;
  const size_t size = static_cast<size_t>(packet.size);
  const size_t before = isKeyFrame && !has(packet, {NaluType::kSps}) ? parameterSets_.size() : 0;
  const auto data = webrtc::EncodedImageBuffer::Create(before + size);
  std::copy_n(parameterSets_.data(), before, data->data());
  std::copy_n(packet.data, size, data->data() + before);
  return {.codec = webrtc::kVideoCodecH264, .data = data, .isKeyFrame = isKeyFrame};
}

}  // namespace rtcimp
