#ifndef WYL_MEDIAEXT_CONGESTION_PICTUREGATE_H_
#define WYL_MEDIAEXT_CONGESTION_PICTUREGATE_H_

#include <cstdint>
#include <utility>
#include <vector>

#include "api/transport/network_types.h"

namespace rtcimp {

/// Closed while no more pictures should be sent, since they would pile up, and voices behind them: until the first one
/// has arrived, and whenever packets wait in a queue. What stands there is seen meanwhile.
class PictureGate {
 public:
  void onSent(const webrtc::SentPacket& packet);
  void onFeedback(const std::vector<webrtc::PacketResult>& packets, webrtc::Timestamp now);
  /// To be called all the time: a queue empties, whether somebody reports it or not.
  void onTime(webrtc::Timestamp now);

  bool isOpen() const { return isOpen_; }
  /// Whether it was opened or closed since the last time.
  bool hasMoved() { return std::exchange(hasMoved_, false); }

 private:
  void open();
  void close(webrtc::Timestamp now, webrtc::TimeDelta wait);

  bool isOpen_ = false, hasMoved_ = false;
  bool hasBegunToArrive_ = false;                                       // The first picture.
  int64_t last_ = 0;                                                    // Numbers: of what was sent last,
  int64_t awaited_ = 0;                                                 // of what the gate opens for,
  int64_t known_ = 0;                                                   // and of those that tell nothing new any more.
  webrtc::Timestamp unheardSince_ = webrtc::Timestamp::PlusInfinity();  // The first packet since the last report.
  webrtc::Timestamp closedAt_ = webrtc::Timestamp::PlusInfinity();
  webrtc::TimeDelta longestWait_ = webrtc::TimeDelta::Zero();       // Since then.
  webrtc::TimeDelta shortest_ = webrtc::TimeDelta::PlusInfinity();  // Way, of those sent since it was opened.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_PICTUREGATE_H_
