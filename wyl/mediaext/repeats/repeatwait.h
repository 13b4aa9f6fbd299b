#ifndef WYL_MEDIAEXT_REPEATS_REPEATWAIT_H_
#define WYL_MEDIAEXT_REPEATS_REPEATWAIT_H_

#include <cstdint>

#include "api/array_view.h"

namespace rtcimp {

/// How long a stream of sound has to wait before it is played, so that the oldest repeats come in time. 0 while none
/// come.
class RepeatWait {
 public:
  /// An RTP packet of the stream, as it arrives.
  void onPacket(rtc::ArrayView<const uint8_t> packet, int64_t nowMs);

  int ms() const { return ms_; }

 private:
  int ms_ = 0;
  int64_t neededMs_ = 0;  ///< When it was needed last.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_REPEATS_REPEATWAIT_H_
