#ifndef WYL_MEDIAEXT_CODECS_DEVICEFACTORIES_H_
#define WYL_MEDIAEXT_CODECS_DEVICEFACTORIES_H_

#include <memory>

#include "api/video_codecs/video_decoder_factory.h"
#include "api/video_codecs/video_encoder_factory.h"
#include "wyl/mediaext/codecs/videodevice.h"

namespace rtcimp {

/// Which device to use for the next video, if any.
using ChooseVideoDevice = const VideoDevice* (*)();

/// For the kit's factories, which ask these first. They offer nothing as long as there is no device.
std::unique_ptr<webrtc::VideoEncoderFactory> CreateDeviceEncoderFactory(ChooseVideoDevice device = UsedVideoDevice);
std::unique_ptr<webrtc::VideoDecoderFactory> CreateDeviceDecoderFactory(ChooseVideoDevice device = UsedVideoDevice);

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_DEVICEFACTORIES_H_
