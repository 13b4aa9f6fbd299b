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

PublishVideoOptions GetDefaultPublishQuality(const RoomServices& room, const VideoDeviceOptions& device) {
  PublishVideoOptions options;
  const auto codec = static_cast<VideoCodec>(room.option<int32_t>(qelv::wyl::eo_video_codec_priority));
  if (const CameraCapability size = room.getDefaultCapability(); !size.isEmpty()) {
    options.setStreamOptions(StreamType::main, size, codec);
    return options;
  }

  auto quality = static_cast<VideoQuality>(room.option<int32_t>(qelv::wyl::eo_video_quality_default));
  if (quality == VideoQuality::high && !device.hasQuality(quality)) quality = VideoQuality::normal;
  if (!device.hasQuality(quality)) quality = VideoQuality::low;
  options.setRatio(static_cast<VideoRatio>(room.option<int32_t>(qelv::wyl::eo_video_ratio_default)));
  options.setStreamOptions(StreamType::main, quality, codec);
  if (room.option<bool>(qelv::wyl::eo_video_publish_assist_streams) && quality != VideoQuality::low) {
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
