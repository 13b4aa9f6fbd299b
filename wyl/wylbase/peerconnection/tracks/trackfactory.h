#ifndef WYL_WYLBASE_PEERCONNECTION_TRACKS_TRACKFACTORY_H_
#define WYL_WYLBASE_PEERCONNECTION_TRACKS_TRACKFACTORY_H_

#include <memory>
#include <string>

#include "api/audio_options.h"
#include "api/media_stream_interface.h"
#include "api/scoped_refptr.h"
#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/tracks/mediatrack.h"

/// From a device to a track. For "SDKThread".
///
/// Tracks of one camera share its capturer, and each has a size of its own. The camera runs until the last one is gone.
/// A track that cannot be made is null, and the log says why.
namespace rtcimp {

/// What the engine options say about the sound of a microphone.
cricket::AudioOptions getAudioOptions();

MediaTrack CreateAudioTrack(const std::string& label);

/// `wanted` becomes what the track is: a camera that is held upright turns it, and a screen has `leastScreenRate`
/// frames a second at least, or with 0 as many as `CaptureFactory::SetCaptureFps` says.
MediaTrack CreateVideoTrackById(const std::string& label, const std::string& deviceId,
                                qelv::wyl::CameraCapability& wanted, bool isScreen, int leastScreenRate = 0);

/// Of frames that the application feeds to `input`. Without a size in `wanted` they keep theirs.
MediaTrack CreateVideoTrackByExternalInput(const std::string& label, const std::string& deviceId,
                                           std::shared_ptr<VideoCapturer> input, qelv::wyl::CameraCapability& wanted,
                                           bool isScreen, int leastScreenRate = 0);

MediaTrack CreateVideoTrackBySource(const std::string& label, webrtc::VideoTrackSourceInterface* source);

/// What the camera is opened with, to get the wanted picture from it. Empty when it has nothing to offer.
qelv::wyl::CameraCapability getRealCapturedCap(const std::string& deviceId, qelv::wyl::CameraCapability& wanted);

/// Changes the size of what is sent, from the next frame on; the camera captures as before.
int ChangeVideoQuality(const MediaTrack& track, const qelv::wyl::CameraCapability& capability);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_TRACKS_TRACKFACTORY_H_
