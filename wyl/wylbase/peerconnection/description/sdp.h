#ifndef WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_SDP_H_
#define WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_SDP_H_

#include <cstdint>
#include <string>

#include "api/jsep.h"
#include "wyl/videooption.h"

/// Rules for the descriptions that the kit offers. The media server sends none: its answer is built from a template
/// that was once an offer of this client (see remoteanswer.h). From any thread.
namespace rtcimp {

/// With what each answer of the media server begins.
struct AnswerTemplate {
  std::string sdp;          ///< Empty when there can be no media.
  std::string videoCodecs;  ///< As a request to open a session lists them: " vp8:96,h264:102,rsfec:35,".
};

/// Takes from an offer what the media server supports, too, and learns the payload types of codecs.
AnswerTemplate makeAnswerTemplate(const std::string& offer);

/// Leaves no codec that only repairs losses.
std::string removeUnsupportedVideoCodecs(const std::string& sdp);

std::string disableCandidate(std::string sdp);

/// VP8 when the payload type is unknown. `getPayloadType` (codecfacts.h) answers the other way round.
qelv::wyl::VideoCodec getVideoCodecByPayload(int32_t payloadType);

/// What comes with each RTP packet has the same number in all descriptions of all clients, because the media server
/// passes packets on as they are. For every local description; the template has them already.
void setHeaderExtensionIds(webrtc::SessionDescriptionInterface& description);

/// Likewise for the payload type of H.265. The media engine numbers the other codecs as all clients do.
void setPayloadTypeOfH265(webrtc::SessionDescriptionInterface& description);

/// In kilobits per second; 0 leaves the choice to the media engine.
struct VideoBitRates {
  uint32_t start = 0;
  uint32_t max = 0;
  uint32_t min = 0;
};

/// What a picture of this size begins with.
VideoBitRates calcInitVideoKbps(int32_t width, int32_t height);

/// Puts a codec first, which makes it the one that is sent. A name that the description lacks changes no order.
void preferredVideoCodec(webrtc::SessionDescriptionInterface& description, const std::string& name,
                         const VideoBitRates& rates = {});
void preferredAudioCodec(webrtc::SessionDescriptionInterface& description, const std::string& name);

int32_t getSimulcastLayerCount(int32_t width, int32_t height);

/// Lets a published track send `count` sizes of its picture at once.
void setVideoSimulcastLayers(webrtc::SessionDescriptionInterface& description, const std::string& trackId,
                             int32_t count);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_DESCRIPTION_SDP_H_
