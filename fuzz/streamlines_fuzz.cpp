#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string>

#include "pc/media_session.h"
#include "pc/session_description.h"
#include "wyl/wylbase/peerconnection/description/remoteanswer.h"

/// The first byte chooses the kind of media. A stream that is added to an answer is still there when the media engine
/// reads the answer's text.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const auto type = data[0] & 1 ? cricket::MEDIA_TYPE_AUDIO : cricket::MEDIA_TYPE_VIDEO;
  const std::string lines(reinterpret_cast<const char*>(data + 1), size - 1);
  const auto answer =
      webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, "v=0\r\no=- 0 0 IN IP4 0.0.0.0\r\ns=-\r\nt=0 0\r\n");
  const auto ssrc = rtcimp::addStreamSdp(*answer, type, lines, "owner", "track");
  if (!ssrc) return 0;

  std::string text;
  answer->ToString(&text);
  const auto read = webrtc::CreateSessionDescription(webrtc::SdpType::kAnswer, text);
  if (!read) std::abort();
  const auto& streams = cricket::GetFirstMediaContent(read->description(), type)->media_description()->streams();
  const auto* const stream = cricket::GetStreamBySsrc(streams, *ssrc);
  if (!stream || stream->id != "track") std::abort();
  return 0;
}
