#ifndef WYL_MEDIAEXT_CONGESTION_LINKLOSS_H_
#define WYL_MEDIAEXT_CONGESTION_LINKLOSS_H_

#include "api/transport/network_types.h"
#include "wyl/mediaext/congestion/lossjudge.h"
#include "wyl/mediaext/congestion/recentloss.h"

namespace rtcimp {

/// What a link loses, and how much of that parity should make up for: it helps against noise, and would narrow a narrow
/// link still more.
class LinkLoss {
 public:
  void onSent(const webrtc::SentPacket& packet) { judge_.onSent(packet); }
  void onFeedback(const webrtc::TransportPacketsFeedback& feedback);

  /// The share of what was sent of late that got lost, for whatever reason.
  double share() const { return judge_.loss(); }
  /// What of that is noise: somewhat more than was proved, since chance has its ups and downs.
  double noise() const;
  /// The greatest of the last ten seconds, since noise comes and goes. A link that turns out to be narrow ends that.
  double toProtectAgainst() const { return toProtectAgainst_; }

  /// Whether it is all noise.
  bool isNoise() const { return judge_.isNoiseProved() && !judge_.isNarrow(); }
  bool isNarrow() const { return judge_.isNarrow(); }
  /// What a narrow link carries.
  webrtc::DataRate capacity() const { return judge_.capacity(); }
  /// Whether a change of the rate would tell more.
  bool isUndecided() const;

 private:
  LossJudge judge_;
  RecentLoss recent_;
  double toProtectAgainst_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_LINKLOSS_H_
