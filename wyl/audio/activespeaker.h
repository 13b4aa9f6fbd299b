#ifndef WYL_AUDIO_ACTIVESPEAKER_H_
#define WYL_AUDIO_ACTIVESPEAKER_H_

#include <string>
#include <vector>

#include "wyl/imaudio.h"

namespace rtcimp {

/// Who has the floor after `current`, at these levels. The loudest takes it from somebody who has fallen silent, or
/// nearly so; nobody takes it from who is speaking, and it is never given back.
std::string nextActiveSpeaker(const std::string& current, const std::vector<qelv::wyl::AudioInfo::Stream>& levels);

}  // namespace rtcimp

#endif  // WYL_AUDIO_ACTIVESPEAKER_H_
