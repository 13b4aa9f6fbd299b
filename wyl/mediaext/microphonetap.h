#ifndef WYL_MEDIAEXT_MICROPHONETAP_H_
#define WYL_MEDIAEXT_MICROPHONETAP_H_

#include <memory>
#include <vector>

#include "api/audio/audio_frame.h"
#include "api/audio/audio_frame_processor.h"
#include "api/media_stream_interface.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// Listens to what a factory's microphone records, after echo and noise were taken out. The media engine has no other
/// way to it: a sink of a local track gets nothing. Must outlive the factory.
class MicrophoneTap : public webrtc::AudioFrameProcessor {
 public:
  using Listener = webrtc::AudioTrackSinkInterface;

  /// It gets 10 ms at a time while any room sends the microphone, on a thread of the media engine, and must not keep it
  /// waiting.
  void AddSink(Listener* listener);
  /// It is not called after this returns.
  void RemoveSink(Listener* listener);

 private:
  void Process(std::unique_ptr<webrtc::AudioFrame> frame) override;
  void SetSink(OnAudioFrameCallback engine) override;

  webrtc::Mutex lock_;
  OnAudioFrameCallback engine_ RTC_GUARDED_BY(lock_);
  std::vector<Listener*> listeners_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_MICROPHONETAP_H_
