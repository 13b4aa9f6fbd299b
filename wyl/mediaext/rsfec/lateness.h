#ifndef WYL_MEDIAEXT_RSFEC_LATENESS_H_
#define WYL_MEDIAEXT_RSFEC_LATENESS_H_

#include <cstdint>
#include <deque>
#include <map>
#include <optional>

#include "rtc_base/numerics/sequence_number_util.h"

namespace rtcimp {

/// How late the packets come that were missing at first, rebuilt or sent again, and how long pictures should therefore
/// wait so that none stops for them.
class Lateness {
 public:
  /// `isRepair` is for packets that did not come by themselves, `isLast` for the last one of a picture.
  void onPacket(uint16_t number, bool isRepair, bool isLast, int64_t nowMs);

  /// To be asked five times a second: it grows at once and shrinks slowly. 0 while nothing gets lost.
  int playoutDelayMs();

  /// The share of packets that were missing at first.
  double missingShare() const;

 private:
  struct Packet {
    int64_t arrivalMs;
    int lateMs;
  };

  void notePicture(int64_t position, bool isLast);
  void noteMissing(int64_t position, int64_t nowMs);

  webrtc::SeqNumUnwrapper<uint16_t> positions_;  ///< Numbers return after a while, positions never do.
  std::map<int64_t, int64_t> missingSince_;      ///< By position.
  std::optional<int64_t> newest_;
  std::deque<Packet> packets_;  ///< Of the last ten seconds.
  int latePackets_ = 0;         ///< Of these.
  int delayMs_ = 0;

  /// From pictures that come whole by themselves, the media engine learns the pace of a video. Before the first of them
  /// it would let each wait anew, after the one before.
  bool isPaceKnown_ = false;
  bool isWhole_ = false;  ///< The present picture, so far.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_RSFEC_LATENESS_H_
