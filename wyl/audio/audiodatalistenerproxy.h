#ifndef WYL_AUDIO_AUDIODATALISTENERPROXY_H_
#define WYL_AUDIO_AUDIODATALISTENERPROXY_H_

#include <atomic>
#include <memory>
#include <string>

#include "api/audio/audio_frame.h"
#include "api/media_stream_interface.h"
#include "common_audio/resampler/include/push_resampler.h"
#include "wyl/iaudiodatalistener.h"
#include "wyl/wylcommon/module/moduleinternal.h"

namespace rtcimp {

/// Stands between a thread of the media engine, which must not wait, and a listener of the application, which may take
/// its time: brings sound into the listener's format and posts it to "SignalThread".
class AudioDataListenerProxy final : public webrtc::AudioTrackSinkInterface,
                                     private ModuleWithListener<qelv::wyl::IAudioDataListener> {
 public:
  struct Format {
    int sampleRate;
    size_t channels;
  };

  /// `userId` is what the listener hears the sound called.
  AudioDataListenerProxy(std::string userId, const Format& format, qelv::wyl::IAudioDataListener* listener,
                         rtc::Thread* workThread, rtc::Thread* signalThread);

  const std::string& userId() const { return userId_; }

  /// The listener is not called after this returns. Waits for a call that is running, unless it is on "SDKThread" or
  /// called from within one.
  void close() { replaceListener(nullptr); }

  void OnData(const void* samples, int bitsPerSample, int sampleRate, size_t channels,
              size_t samplesPerChannel) override;

 private:
  const std::string userId_;
  webrtc::AudioFrame frame_;  // In the listener's format.
  webrtc::PushResampler<int16_t> resampler_;
  const std::shared_ptr<std::atomic<int>> posted_ = std::make_shared<std::atomic<int>>(0);
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_AUDIODATALISTENERPROXY_H_
