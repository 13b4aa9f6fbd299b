#ifndef WYL_MEDIAEXT_CONGESTION_BURSTPACE_H_
#define WYL_MEDIAEXT_CONGESTION_BURSTPACE_H_

#include <deque>
#include <vector>

#include "api/transport/network_types.h"

namespace rtcimp {

/// What packets tell that are sent without pauses.
class BurstPace {
 public:
  void onFeedback(const std::vector<webrtc::PacketResult>& packets);

  /// How fast key frames may leave, so that who joins has one soon. Each shows how fast the next one may be: somewhat
  /// faster when it has arrived as fast as it was sent, else as fast as it came out of the link.
  webrtc::DataRate rate() const { return rate_; }

  /// What the link carries, with all that others send over it. Zero as long as it is not known.
  webrtc::DataRate link() const;
  void forgetLink() { outputs_.clear(); }

 private:
  struct Packet {
    webrtc::Timestamp sent = webrtc::Timestamp::MinusInfinity(), received = sent;
  };
  void judge();

  // Of the present burst.
  int packets_ = 0, lost_ = 0;
  webrtc::DataSize sent_ = webrtc::DataSize::Zero(), received_ = sent_;
  Packet first_, last_;  ///< That were received.

  webrtc::Timestamp lastSent_ = webrtc::Timestamp::MinusInfinity();
  webrtc::DataRate rate_ = webrtc::DataRate::KilobitsPerSec(12'000);
  struct Output {
    webrtc::DataSize size;
    webrtc::TimeDelta time;  ///< Since the packet before it in its burst came out.
  };
  std::deque<Output> outputs_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_BURSTPACE_H_
