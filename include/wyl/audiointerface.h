#ifndef WYL_AUDIOINTERFACE_H_
#define WYL_AUDIOINTERFACE_H_

#include "wyl/export.h"

namespace qelv::wyl {

/// An application that has the sound of a call itself, in place of a microphone and a speaker: see
/// `GlobalDeviceManager::SetAudioInterface`.
///
/// Both are called on a thread of the kit that keeps the pace of the sound: they must not block, nor call the kit.
/// Samples have 16 bits, left and right in turn.
class WYL_API AudioInInterface {
 public:
  virtual ~AudioInInterface() = default;

  /// What `ReadData` will deliver: samples a second (a multiple of 100, at most 48000), one channel or two, and how
  /// many milliseconds at a time, a multiple of 10. What is not set stays at 48000, 2 and 10. Answers 0.
  virtual int GetFormat(int* sampleRate, int* channels, int* durationMs) = 0;

  /// Fills the buffer. 0 when there is nothing yet: then it is asked again after 10 ms, and the others hear silence.
  virtual int ReadData(int sampleRate, int channels, void* buffer, int length) = 0;
};

/// The same for what the others say.
class WYL_API AudioOutInterface {
 public:
  virtual ~AudioOutInterface() = default;
  virtual int GetFormat(int* sampleRate, int* channels, int* durationMs) = 0;
  virtual void WriteData(int sampleRate, int channels, const void* buffer, int length) = 0;
};

}  // namespace qelv::wyl

#endif  // WYL_AUDIOINTERFACE_H_
