#ifndef WYL_DEVICEMANAGER_FEDSOUND_H_
#define WYL_DEVICEMANAGER_FEDSOUND_H_

#include <cstddef>
#include <cstdint>
#include <deque>
#include <limits>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/stream/sound/inoutaudiodevice.h"

namespace rtcimp {

/// What the application has fed, until it is time to send it. From any thread.
///
/// Live sound need not wait. What stays in store of it, after a stall of the application or because its clock is fast,
/// only makes all that follows late, and is dropped. Who feeds ahead on purpose does so from the beginning, and keeps
/// that lead.
class FedSound : public InputAudioInterface {
 public:
  static constexpr int kSampleRate = 48000, kChannels = 2, kPieceMs = 10;
  using Piece = std::vector<int16_t>;

  void add(Piece piece);
  void clear();

  /// Recording begins.
  void GetAudioFormat(int* sampleRate, int* channels, int* periodMs) override;
  int ReadRecordedData(int sampleRate, int channels, void* buffer, int length) override;

 private:
  static constexpr size_t kNone = std::numeric_limits<size_t>::max();

  void dropLate(size_t waiting) RTC_EXCLUSIVE_LOCKS_REQUIRED(lock_);

  webrtc::Mutex lock_;
  std::deque<Piece> pieces_ RTC_GUARDED_BY(lock_);

  // Since the last long pause, in milliseconds and pieces.
  int64_t beganAt_ RTC_GUARDED_BY(lock_) = 0, fedAt_ RTC_GUARDED_BY(lock_) = 0;
  int64_t fed_ RTC_GUARDED_BY(lock_) = 0, lead_ RTC_GUARDED_BY(lock_) = 0;

  // Of the present while.
  int reads_ RTC_GUARDED_BY(lock_) = 0;
  size_t leastWaiting_ RTC_GUARDED_BY(lock_) = kNone;
};

}  // namespace rtcimp

#endif  // WYL_DEVICEMANAGER_FEDSOUND_H_
