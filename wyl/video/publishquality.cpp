#include "wyl/video/publishquality.h"

#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/values/capabilitytable.h"

namespace rtcimp {

using qelv::wyl::CameraCapability;
using qelv::wyl::PublishVideoOptions;
using qelv::wyl::StreamType;
using qelv::wyl::VideoCodec;
using qelv::wyl::VideoDeviceOptions;
using qelv::wyl::VideoQuality;
using qelv::wyl::VideoRatio;

namespace {

/// A small picture of the same shape.
CameraCapability assistOf(const CameraCapability& main) {
  std::vector<CameraCapability> small = GetCapabilityTable();
  std::erase_if(small, [](const CameraCapability& size) {
    return VideoDeviceOptions::getQualityByCapability(size) != VideoQuality::low;
  });
  const CameraCapability half = {.width = main.width / 2, .height = main.height / 2};
  return getBestCapability(small, half, VideoDeviceOptions::getRatioByCapability(main), /*mustRatio=*/true);
}

}  // namespace

PublishVideoOptions GetDefaultPublishQuality(const RoomServices& room, const VideoDeviceOptions& device) {
  PublishVideoOptions options;
  const auto codec = static_cast<VideoCodec>(room.option<int32_t>(qelv::wyl::eo_video_codec_priority));
  const bool hasAssist = room.option<bool>(qelv::wyl::eo_video_publish_assist_streams);
  if (const CameraCapability size = room.getDefaultCapability(); !size.isEmpty()) {
    options.setStreamOptions(StreamType::main, size, codec);
    if (!hasAssist || options.getStreamQuality(StreamType::main) == VideoQuality::low) return options;
    const CameraCapability assist = assistOf(size);
    if (!assist.isEmpty()) options.setStreamOptions(StreamType::assist1, assist, codec);
    return options;
  }

  auto quality = static_cast<VideoQuality>(room.option<int32_t>(qelv::wyl::eo_video_quality_default));
  if (quality == VideoQuality::high && !device.hasQuality(quality)) quality = VideoQuality::normal;
  if (!device.hasQuality(quality)) quality = VideoQuality::low;
  options.setRatio(static_cast<VideoRatio>(room.option<int32_t>(qelv::wyl::eo_video_ratio_default)));
  options.setStreamOptions(StreamType::main, quality, codec);
  if (hasAssist && quality != VideoQuality::low) {
    options.setStreamOptions(StreamType::assist1, VideoQuality::low, codec);
  }
  options.normalize(device.optionset);
  return options;
}

int CheckStreamResolutions(const PublishVideoOptions& options) {
  for (const StreamType stream : {StreamType::main, StreamType::assist1, StreamType::assist2}) {
    const CameraCapability size = options.getStreamCapability(stream);
    if (size.isEmpty() || IsSupportedResolution(size)) continue;
    WYL_LOG(ERROR) << "NotSupportResolution cap=" << toString(size);
    return WYL_Error_Video_NotSupportResolution;
  }
  return WYL_Success;
}

}  // namespace rtcimp
