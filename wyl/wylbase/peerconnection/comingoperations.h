#ifndef WYL_WYLBASE_PEERCONNECTION_COMINGOPERATIONS_H_
#define WYL_WYLBASE_PEERCONNECTION_COMINGOPERATIONS_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "api/media_stream_interface.h"
#include "wyl/device.h"
#include "wyl/resultcode.h"
#include "wyl/stats.h"
#include "wyl/wylbase/peerconnection/mediaid.h"

namespace qelv::wyl {
class IAudioDataListener;
class IEncodedFrameListener;
class IVideoRender;
}  // namespace qelv::wyl

namespace statistic_pdu {
class StatisticDataInfo;
}

namespace rtcimp {

class VideoCapturer;

/// Operations of a stream session that the kit does not have yet. They answer `WYL_Error_Not_Implemented`, or that
/// there is nothing. One that is built moves to `StreamSession`.
class ComingOperations {
 public:
  using AudioParams = qelv::wyl::AudioParams;
  using CameraCapability = qelv::wyl::CameraCapability;
  using IAudioDataListener = qelv::wyl::IAudioDataListener;
  using IEncodedFrameListener = qelv::wyl::IEncodedFrameListener;
  using IVideoRender = qelv::wyl::IVideoRender;
  using PublishVideoOptions = qelv::wyl::PublishVideoOptions;
  using StreamType = qelv::wyl::StreamType;
  using VideoDevice = qelv::wyl::VideoDevice;
  using Capturer = const std::shared_ptr<VideoCapturer>&;
  using Source = webrtc::VideoTrackSourceInterface*;
  using Text = std::string;

  // Publish
  virtual int publishMedia(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }
  virtual int publishVideo(const MediaId& /*media*/, const VideoDevice& /*device*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int publishMedia(const MediaId& /*media*/, const VideoDevice& /*device*/, Capturer /*from*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int publishMedia(const MediaId& /*media*/, const VideoDevice& /*device*/, Source /*from*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int unpublishMedia(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }
  virtual int setEnableSimulcast(bool /*enable*/) { return WYL_Error_Not_Implemented; }
  virtual int setVideoBitrate(const MediaId& /*media*/, int /*min*/, int /*max*/, bool /*tell*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int getVideoBitrate(const Text& /*deviceId*/, int* /*min*/, int* /*max*/) {
    return WYL_Error_Not_Implemented;
  }

  // Subscribe
  virtual int subscribeMedia(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }
  virtual int subscribeMediaEncoded(const MediaId& /*media*/, IEncodedFrameListener* /*to*/, bool /*decode*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int subscribeMediaStream(const MediaId& /*media*/, StreamType /*stream*/, int /*quality*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int changeSubscribedVideoQuality(const MediaId& /*media*/, int /*quality*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int unsubscribeMedia(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }

  // What is going on
  virtual bool isPreviewing(const MediaId& /*media*/) { return false; }
  virtual bool isPublished(const MediaId& /*media*/) { return false; }
  virtual bool isUnpublishing(const MediaId& /*media*/) { return false; }
  virtual bool isSubscribed(const MediaId& /*media*/) { return false; }
  virtual bool setRemoteUnpubed(const MediaId& /*media*/) { return false; }
  virtual bool getLocalPublishedIds(std::vector<MediaId>& /*ids*/, const Text& /*kind*/) { return false; }
  virtual bool getRemoteSubscribedIds(std::vector<MediaId>& /*ids*/, const Text& /*kind*/) { return false; }
  virtual int ClearRecoverStreamResource(const Text& /*userId*/) { return WYL_Error_Not_Implemented; }
  virtual bool hasMediaTask(const MediaId& /*media*/) { return false; }
  virtual bool isMediaTaskRunning(const MediaId& /*media*/) { return false; }

  // Local video
  virtual int previewMedia(const MediaId& /*media*/, IVideoRender* /*render*/, Capturer /*from*/,
                           const PublishVideoOptions& /*options*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int previewMedia2(const MediaId& /*media*/, IVideoRender* /*render*/, Source /*from*/,
                            const PublishVideoOptions& /*options*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int unpreviewMedia(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }
  virtual int switchLocalMedia(const MediaId& /*from*/, const MediaId& /*to*/) { return WYL_Error_Not_Implemented; }
  virtual int switchLocalMediaWithAndroid(const MediaId& /*from*/, const MediaId& /*to*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int switchMediaWithSource(const MediaId& /*from*/, const MediaId& /*to*/, Source /*source*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int changeVideoQuality(const MediaId& /*media*/, StreamType /*stream*/, bool /*capture*/,
                                 const CameraCapability& /*to*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual bool isChangeCaptureQuality(const MediaId& /*media*/) { return false; }
  virtual int getCapturedCapability(const MediaId& /*media*/, CameraCapability* /*to*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int setMirror(const MediaId& /*media*/, bool /*mirror*/) { return WYL_Error_Not_Implemented; }

  // Renders
  virtual int AttachRender(const MediaId& /*media*/, IVideoRender* /*render*/) { return WYL_Error_Not_Implemented; }
  virtual int DetachRender(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }
  virtual int DetachRender(IVideoRender* /*render*/) { return WYL_Error_Not_Implemented; }
  virtual IVideoRender* getRender(const MediaId& /*media*/) { return nullptr; }

  // Sound
  virtual int muteMedia(const MediaId& /*media*/, bool /*mute*/) { return WYL_Error_Not_Implemented; }
  virtual int muteAllRemoteAudio(bool /*mute*/) { return WYL_Error_Not_Implemented; }
  virtual int muteUserAudio(const Text& /*userId*/, bool /*mute*/) { return WYL_Error_Not_Implemented; }
  virtual bool ismuteUserAudio(const Text& /*userId*/) { return false; }
  virtual int enableAudioMonitor(bool /*enable*/) { return WYL_Error_Not_Implemented; }
  virtual int enableAudioOptions() { return WYL_Error_Not_Implemented; }

  // Media for the application
  virtual int startRemoteAudioFrameCallback(const MediaId& /*media*/, const Text& /*tag*/, IAudioDataListener* /*to*/,
                                            const AudioParams& /*as*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int stopRemoteAudioFrameCallback(const MediaId& /*media*/, const Text& /*tag*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int startLocalAudioFrameCallback(const MediaId& /*media*/, const Text& /*tag*/, IAudioDataListener* /*to*/,
                                           const AudioParams& /*as*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int stopLocalAudioFrameCallback(const Text& /*tag*/) { return WYL_Error_Not_Implemented; }
  virtual int startMixerAudioFrameCallback(const Text& /*tag*/, IAudioDataListener* /*to*/, const AudioParams& /*as*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int stopMixerAudioFrameCallback(const Text& /*tag*/) { return WYL_Error_Not_Implemented; }
  virtual int RegisterAudioCallback(const MediaId& /*media*/, IAudioDataListener* /*to*/, bool /*existingOnly*/,
                                    const AudioParams& /*as*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int UnregisterAudioCallback(const MediaId& /*media*/) { return WYL_Error_Not_Implemented; }
  virtual int RegisterVideoEncodedCallback(const MediaId& /*media*/, IEncodedFrameListener* /*to*/, bool /*decode*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int UnregisterVideoEncodedCallback(const MediaId& /*media*/, IEncodedFrameListener* /*to*/) {
    return WYL_Error_Not_Implemented;
  }

  // Recorders
  virtual int createRecorder(const Text& /*path*/, Text& /*recorderId*/, bool /*decode*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int selectVideo4Recorder(const Text& /*recorderId*/, const MediaId& /*media*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int selectAudio4Recorder(const Text& /*recorderId*/, const MediaId& /*media*/) {
    return WYL_Error_Not_Implemented;
  }
  virtual int selectAllAudio4Recorder(const Text& /*recorderId*/) { return WYL_Error_Not_Implemented; }
  virtual int selectAllAudioWithoutMe4Recorder(const Text& /*recorderId*/) { return WYL_Error_Not_Implemented; }
  virtual int stopRecorder(const Text& /*recorderId*/) { return WYL_Error_Not_Implemented; }
  virtual int stopRecorderAll() { return WYL_Error_Not_Implemented; }

  // Statistics, and options that the room passes on
  virtual int enableStats(bool /*enable*/) { return WYL_Error_Not_Implemented; }
  virtual int GetPduStatisticInfo(statistic_pdu::StatisticDataInfo* /*to*/) { return WYL_Error_Not_Implemented; }
  virtual qelv::wyl::RoomStats getRoomStats() { return {}; }
  virtual qelv::wyl::MediaStats getMediaStats(const Text& /*media*/) { return {}; }
  virtual qelv::wyl::MediaStats getTotalAudioStats() { return {}; }
  virtual int setOption(int /*option*/, const void* /*value*/) { return WYL_Error_Not_Implemented; }
  virtual int getOption(int /*option*/, void* /*value*/) { return WYL_Error_Not_Implemented; }

 protected:
  ~ComingOperations() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_COMINGOPERATIONS_H_
