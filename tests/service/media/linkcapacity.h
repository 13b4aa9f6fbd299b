#ifndef TESTS_SERVICE_MEDIA_LINKCAPACITY_H_
#define TESTS_SERVICE_MEDIA_LINKCAPACITY_H_

#include "api/transport/network_types.h"
#include "rtc_base/rate_statistics.h"
#include "tests/service/media/othersqueue.h"

namespace wyltest {

/// What a way carries, to choose by it what is sent there. Congestion control says little where little is sent, and
/// gives way to each key frame. That is right for an encoder, which follows it at once. This only falls when the way is
/// full: what comes out then is what it carries, or more where others have filled it.
class LinkCapacity {
 public:
  /// So much could be sent, according to the congestion control.
  void onRate(webrtc::DataRate rate);
  /// What has arrived. `isOverrun` says that the losses alone prove that it was too much. `narrowedTo` is what the way
  /// carries at most, if the congestion control has just found it narrow: with a queue, it is full, too. Where packets
  /// overtake each other by `overtaken`, waits up to as long are none.
  void onReport(const webrtc::TransportPacketsFeedback& report, bool isOverrun,
                webrtc::DataRate narrowedTo = webrtc::DataRate::PlusInfinity(),
                webrtc::TimeDelta overtaken = webrtc::TimeDelta::Zero());

  webrtc::DataRate value() const { return value_; }
  bool isFull() const { return isFull_; }
  /// The last time that it was.
  webrtc::Timestamp wasFull() const { return wasFull_; }

 private:
  webrtc::DataRate value_ = webrtc::DataRate::Zero();
  webrtc::RateStatistics output_{/*max_window_size_ms=*/500, webrtc::RateStatistics::kBpsScale};
  webrtc::TimeDelta shortestWay_ = webrtc::TimeDelta::PlusInfinity();  // By the clocks of both ends.
  webrtc::Timestamp sentAt_ = webrtc::Timestamp::MinusInfinity();      // The last packet that was reported,
  int64_t reported_ = 0;                                               // and its number.
  webrtc::Timestamp hadNoQueue_ = webrtc::Timestamp::PlusInfinity(), wasFull_ = webrtc::Timestamp::MinusInfinity();
  bool isFull_ = false;
  OthersQueue others_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_LINKCAPACITY_H_
