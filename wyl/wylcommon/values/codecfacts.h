#ifndef WYL_WYLCOMMON_VALUES_CODECFACTS_H_
#define WYL_WYLCOMMON_VALUES_CODECFACTS_H_

#include "wyl/videooption.h"

/// What publish options need to know about codecs. Any thread may ask.
namespace rtcimp {

/// The RTP payload type that the media layer uses for the codec; 0 until it has said so.
int getPayloadType(qelv::wyl::VideoCodec codec);
void setPayloadType(qelv::wyl::VideoCodec codec, int payloadType);

/// Whether the platform encodes and decodes the codec in hardware. The kit offers no such codec yet.
bool IsVideoCodecHWSupported(qelv::wyl::VideoCodec codec);

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_VALUES_CODECFACTS_H_
