#ifndef WYL_MEDIAEXT_PEERFACTORYBUILDER_H_
#define WYL_MEDIAEXT_PEERFACTORYBUILDER_H_

#include "api/audio/audio_frame_processor.h"
#include "api/peer_connection_interface.h"
#include "api/scoped_refptr.h"
#include "modules/audio_device/include/audio_device.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {

/// The media engine with all that the kit adds to it. Everybody who needs a factory gets it from here.
///
/// The threads must outlive the factory and everything made by it. Without `sound` the media engine opens the system's
/// devices. What is recorded passes `microphone`, which must outlive the factory, too.
rtc::scoped_refptr<webrtc::PeerConnectionFactoryInterface> BuildPeerFactory(
    ThreadManager& threads, rtc::scoped_refptr<webrtc::AudioDeviceModule> sound,
    webrtc::AudioFrameProcessor* microphone = nullptr);

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_PEERFACTORYBUILDER_H_
