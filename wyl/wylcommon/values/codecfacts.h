#ifndef WYL_WYLCOMMON_VALUES_CODECFACTS_H_
#define WYL_WYLCOMMON_VALUES_CODECFACTS_H_

#include <iterator>

#include "wyl/videooption.h"

/// What there is to know of codecs. From any thread.
namespace rtcimp {

struct CodecFacts {
  const char* word;      ///< In options, in the log and for the room server.
  const char* name;      ///< In session descriptions.
  int usualPayloadType;  ///< Until an offer has another.
  bool isChosen;         ///< Whether viewers who may choose take a stream of it.
};

/// A row for each codec, which the compiler misses. No names for a number that is none: an engine option can hold any.
constexpr CodecFacts factsOf(qelv::wyl::VideoCodec codec) {
  using enum qelv::wyl::VideoCodec;
  switch (codec) {
    case vp8:
      return {"vp8", "VP8", 127, true};
    case h264:
      return {"h264", "H264", 124, true};
    case vp9:
      return {"vp9", "VP9", 125, false};
    case h265:
      return {"h265", "H265", 119, false};
  }
  return {};
}

/// As they are offered, which decides the payload types of an offer. The first is the usual one.
inline constexpr qelv::wyl::VideoCodec kVideoCodecs[] = {qelv::wyl::VideoCodec::vp8, qelv::wyl::VideoCodec::vp9,
                                                         qelv::wyl::VideoCodec::h264, qelv::wyl::VideoCodec::h265};
static_assert(!factsOf(static_cast<qelv::wyl::VideoCodec>(std::size(kVideoCodecs))).name, "One is not offered.");

/// The RTP payload type that the media layer uses for the codec; 0 until it has said so.
int getPayloadType(qelv::wyl::VideoCodec codec);
void setPayloadType(qelv::wyl::VideoCodec codec, int payloadType);

/// Whether the platform encodes and decodes the codec in hardware. The kit offers no such codec yet.
bool IsVideoCodecHWSupported(qelv::wyl::VideoCodec codec);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_VALUES_CODECFACTS_H_
