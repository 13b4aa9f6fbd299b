#ifndef WYL_MEDIAEXT_REPEATS_SOUNDBUFFER_H_
#define WYL_MEDIAEXT_REPEATS_SOUNDBUFFER_H_

#include <memory>

#include "api/neteq/neteq_factory.h"

namespace rtcimp {

/// The media engine's jitter buffers, which wait for packets as late as some have been. By themselves, they do so for
/// more than a minute after the last one: whoever was late for a moment would be heard late for as long.
std::unique_ptr<webrtc::NetEqFactory> CreateSoundBufferFactory();

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_SOUNDBUFFER_H_
