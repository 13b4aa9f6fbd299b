#ifndef WYL_MEDIAEXT_PROMPTKEYFRAMES_H_
#define WYL_MEDIAEXT_PROMPTKEYFRAMES_H_

#include <memory>

#include "api/call/call_factory_interface.h"

namespace rtcimp {

/// For `PeerConnectionFactoryDependencies::call_factory`: whoever asks for a key frame gets the last picture at once.
/// By itself, the media engine waits for the next one: up to 33 ms for that of a camera, half a second where nobody
/// draws on a screen.
std::unique_ptr<webrtc::CallFactoryInterface> CreatePromptKeyFramesCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner = webrtc::CreateCallFactory());

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_PROMPTKEYFRAMES_H_
