#ifndef WYL_FAKEAUDIOCAPTURER_H_
#define WYL_FAKEAUDIOCAPTURER_H_

#include <cstddef>
#include <cstdint>

#include "wyl/export.h"

namespace qelv::wyl {

/// Sound that the application feeds in place of the microphone's, in all rooms whose microphone is open. The process
/// has one. From any thread.
///
/// It is taken for a voice. For music, set `eo_audio_noiseSuppression_Enable` and `eo_audio_autoGainControl_Enable` to
/// false before the join: otherwise long tones vanish and others swell.
///
///   FakeAudioCapturer::Instance()->enable(true);
///   IMAudio::getAudio(room)->openMicrophone();
///   while (playing) FakeAudioCapturer::Instance()->inputCapturedFrame(0, 44100, 2, data, size);
class WYL_API FakeAudioCapturer {
 public:
  /// Made by the first call. Belongs to the kit.
  static FakeAudioCapturer* Instance();
  /// The microphone is heard again, and the next `Instance` begins anew.
  static void Destroy(FakeAudioCapturer* capturer);
  static bool hasUsedCapturer();

  /// Goes before `GlobalDeviceManager::SetAudioInterface`. Takes effect at once, also during a call.
  virtual int enable(bool on) = 0;
  virtual bool isRunning() const = 0;

  /// Any number of 16-bit samples, left and right in turn, in the order in which they are to be heard; `pts` does not
  /// matter. They are sent at the pace of time: feed as fast as that. What would wait for more than five seconds is
  /// lost, and so is what only makes the rest late, after a pause or with a clock that is too fast. Whoever wants to be
  /// ahead has to be so within the first second. `WYL_Error_Invalid_Arg` for a sample rate that is no multiple of 100
  /// up to 48000, and for more than two channels.
  virtual int inputCapturedFrame(uint64_t pts, int sampleRate, int channels, const uint8_t* data, size_t len) = 0;

  /// Not supported: `WYL_Error_Invalid_Arg` while it is enabled.
  virtual int inputAACFrame(uint64_t pts, int sampleRate, int channels, const uint8_t* data, size_t len,
                            int duration) = 0;

 protected:
  virtual ~FakeAudioCapturer() = default;
};

}  // namespace qelv::wyl

#endif  // WYL_FAKEAUDIOCAPTURER_H_
