#ifndef WYL_MEDIAEXT_CONGESTION_ARRIVALFILTER_H_
#define WYL_MEDIAEXT_CONGESTION_ARRIVALFILTER_H_

#include <bitset>
#include <cstdint>

#include "rtc_base/copy_on_write_buffer.h"

namespace rtcimp {

/// Stands before the media engine where others report which packets have arrived. When one is late, they report all
/// from there on once more. The engine leaves out what it knows as it adds up the times: all that follow would be too
/// early, and the next ones would seem to wait in a full queue. Nor does it expect reports that cannot be true.
class ArrivalFilter {
 public:
  /// Takes both out of an RTCP packet. Nothing may be left of it. `sent` counts the call's packets so far.
  rtc::CopyOnWriteBuffer filter(const rtc::CopyOnWriteBuffer& rtcp, int64_t sent);

 private:
  int64_t reported_ = 0;        ///< Packets, each as often as there was something about it.
  std::bitset<1 << 16> known_;  ///< By transport number.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_ARRIVALFILTER_H_
