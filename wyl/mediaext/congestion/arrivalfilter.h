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
  /// A packet has left, under this transport number.
  void onSent(uint16_t number);
  /// Takes both out of an RTCP packet. Nothing may be left of it.
  rtc::CopyOnWriteBuffer filter(const rtc::CopyOnWriteBuffer& rtcp);

 private:
  bool isPossible(uint16_t first, uint16_t count) const;

  int64_t sent_ = 0;            ///< The last one, where numbers do not come again.
  int64_t reported_ = 0;        ///< Packets, each as often as there was something about it.
  std::bitset<1 << 16> known_;  ///< By transport number.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_ARRIVALFILTER_H_
