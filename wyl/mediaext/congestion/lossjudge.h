#ifndef WYL_MEDIAEXT_CONGESTION_LOSSJUDGE_H_
#define WYL_MEDIAEXT_CONGESTION_LOSSJUDGE_H_

#include <deque>
#include <vector>

#include "api/transport/network_types.h"

namespace rtcimp {

/// Tells a noisy link from a narrow one. Noise takes its share of the packets at any rate; a narrow link loses what
/// goes beyond its capacity. Wants to know all that is sent, and what became of it.
class LossJudge {
 public:
  void onSent(const webrtc::SentPacket& packet);
  void onFeedback(const std::vector<webrtc::PacketResult>& packets);

  /// The share of packets that is lost whatever the rate. 0 until that is proved.
  double noise() const { return noise_; }
  bool isNoiseProved() const { return isNoiseProved_; }
  /// Whether the link is narrow for sure, be it noisy or not.
  bool isNarrow() const;
  /// Whether the losses don't show yet which of the two it is. Other rates will.
  bool isUndecided() const;

 private:
  /// A quarter of a second.
  struct Period {
    double rate;  ///< Bytes a millisecond, as everywhere here.
    double packets;
    double lost;
  };
  /// What was sent until then.
  struct Sum {
    webrtc::Timestamp time;
    double bytes;
  };

  double bytesUntil(webrtc::Timestamp time) const;
  void endPeriod(webrtc::Timestamp time);
  /// The same rates had other losses until some moment: what came before it tells nothing of the link as it is now.
  void forgetFormerLink();
  void judge();
  /// The logarithm of how likely the losses are on a link of that capacity which also loses that share of all packets.
  double likelihood(double capacity, double noise) const;

  std::deque<Sum> sent_;
  std::deque<Period> periods_;
  webrtc::Timestamp periodStart_ = webrtc::Timestamp::PlusInfinity();
  double packets_ = 0;  // These two of the period that goes on.
  double lost_ = 0;

  double noise_ = 0;
  bool isNoiseProved_ = false;
  double narrowness_ = 0;  // How much likelier the losses are on a narrow link than by noise alone.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_LOSSJUDGE_H_
