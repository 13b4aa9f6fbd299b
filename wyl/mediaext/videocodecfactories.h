#ifndef WYL_MEDIAEXT_VIDEOCODECFACTORIES_H_
#define WYL_MEDIAEXT_VIDEOCODECFACTORIES_H_

#include <memory>

#include "api/video_codecs/video_decoder_factory.h"
#include "api/video_codecs/video_encoder_factory.h"

namespace rtcimp {

/// Both offer VP8, VP9 and H.264, each in the one form that every kit and server understands. The order decides the
/// payload types of an offer: 96, 98 and 100, each followed by that of its retransmissions.
std::unique_ptr<webrtc::VideoEncoderFactory> CreateVideoEncoderFactory();
std::unique_ptr<webrtc::VideoDecoderFactory> CreateVideoDecoderFactory();

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_VIDEOCODECFACTORIES_H_
