#ifndef WYL_MEDIAEXT_CONGESTION_LINKSPEED_H_
#define WYL_MEDIAEXT_CONGESTION_LINKSPEED_H_

#include <deque>
#include <vector>

#include "api/transport/network_types.h"

namespace rtcimp {

/// What a link carries, with all that others send over it: as fast do packets come out that are sent without pauses. Of
/// a link that is faster than these, it shows that much.
class LinkSpeed {
 public:
  void onFeedback(const std::vector<webrtc::PacketResult>& packets);

  /// Zero as long as it is not known.
  webrtc::DataRate value() const;

 private:
  struct Output {
    webrtc::DataSize size;
    webrtc::TimeDelta time;  ///< Since the packet before it came out.
  };
  std::deque<Output> outputs_;
  webrtc::Timestamp sent_ = webrtc::Timestamp::MinusInfinity(), received_ = sent_;  // The last one.
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CONGESTION_LINKSPEED_H_
