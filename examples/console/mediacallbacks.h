/*
 * Declares a single listener for four interfaces of the engine, so that sound, videos and their
 * devices are reported in one place. It is constructed with the views, then tied to a room by
 * `listenTo`; from then on the engine drives it through the overrides. `watchEverybody` can be
 * switched at any time and affects cameras published afterwards, not those already there.
 */
#ifndef EXAMPLES_CONSOLE_MEDIACALLBACKS_H_
#define EXAMPLES_CONSOLE_MEDIACALLBACKS_H_

#include <atomic>
#include <string>

#include "videoviews.h"
#include "wyl/iaudiodevice.h"
#include "wyl/icameradevice.h"
#include "wyl/imaudio.h"
#include "wyl/imvideo.h"

/// Prints every callback of a room's sound and videos.
class MediaCallbacks final : public qelv::wyl::IMAudio::IListener,
                             public qelv::wyl::IAudioDevice::IListener,
                             public qelv::wyl::IMVideo::IListener,
                             public qelv::wyl::ICameraDevice::IListener {
 public:
  // Keeps a reference, so the views must outlive this object.
  explicit MediaCallbacks(VideoViews& views) : views_(views) {}

  // Has to be called before callbacks can arrive. Called with another room, it makes `video_`
  // point to that room's videos, which later subscriptions then use.
  void listenTo(qelv::wyl::IRoom* room);

  /// Whatever camera is published from now on is subscribed and shown.
  void watchEverybody(bool watches) { watchesEverybody_ = watches; }

 private:
  // The overrides are private because the engine reaches them through the listener interfaces,
  // where access is checked against the base class. Other code has no need to call them on this
  // type.
  void onMicrophoneStatusNotify(qelv::wyl::DeviceStatus status, const std::string& userId) override;
  void onAudioLevelMonitorNotify(const qelv::wyl::AudioInfo& levels) override;
  void onOpenMicrophoneResult(int result) override;
  void onCloseMicrophoneResult(int result) override;
  void onSubscribeMicrophoneResult(int result, const std::string& userId) override;
  void onUnsubscribeMicrophoneResult(int result, const std::string& userId) override;
  void onMediaPlayNotify(const std::string& roomId, const std::string& playId, const std::string& userId,
                         qelv::wyl::MediaPlayEvents event) override;

  void onMicrophonePlugin(const qelv::wyl::Microphone& microphone) override;
  void onMicrophonePlugout(const qelv::wyl::Microphone& microphone) override;
  void onSpeakerPlugin(const qelv::wyl::Speaker& speaker) override;
  void onSpeakerPlugout(const qelv::wyl::Speaker& speaker) override;
  void onMicrophoneVolumeChanged(uint32_t volume) override;
  void onSpeakerVolumeChanged(uint32_t volume) override;

  void onCameraStatusNotify(qelv::wyl::DeviceStatus status, const std::string& deviceId) override;
  void onCameraDataNotify(int level, const std::string& description, const std::string& deviceId) override;
  // The one callback that needs `views_` and `video_`; the others just print.
  void onPublishCameraNotify(const qelv::wyl::Camera& camera) override;
  void onUnpublishCameraNotify(const qelv::wyl::Camera& camera) override;
  void onSubscribeResult(int result, const std::string& deviceId) override;
  void onUnsubscribeResult(int result, const std::string& deviceId) override;
  void onPublishLocalResult(int result, const std::string& deviceId) override;
  void onUnpublishLocalResult(int result, const std::string& deviceId) override;
  void onCameraCapabilityNotify(const std::string& deviceId, uint32_t width, uint32_t height, uint32_t fps) override;

  void onCameraPlugin(const qelv::wyl::Camera& camera) override;
  void onCameraPlugout(const qelv::wyl::Camera& camera) override;

  VideoViews& views_;
  // Null until `listenTo` and not owned here. It is used without a check, as callbacks begin only
  // after it has been set.
  qelv::wyl::IMVideo* video_ = nullptr;
  // Atomic because a command may switch it while a callback reads it on another thread. It starts
  // as false, so cameras are merely printed until somebody asks to watch.
  std::atomic<bool> watchesEverybody_{false};
};

#endif  // EXAMPLES_CONSOLE_MEDIACALLBACKS_H_
