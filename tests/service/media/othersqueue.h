#ifndef TESTS_SERVICE_MEDIA_OTHERSQUEUE_H_
#define TESTS_SERVICE_MEDIA_OTHERSQUEUE_H_

#include "api/transport/network_types.h"
#include "wyl/mediaext/congestion/linkspeed.h"

namespace wyltest {

/// Finds out whether a way is full of what others send over it: packets wait all the time, and yet as much comes out as
/// is sent, which is far less than the way carries. A queue of one's own grows, loses something, or is soon gone.
class OthersQueue {
 public:
  /// So long do packets wait in a queue.
  static constexpr webrtc::TimeDelta kQueue = webrtc::TimeDelta::Millis(50);
  /// No queue is as long. The client's clock has begun anew, as it does every twelve days.
  static constexpr webrtc::TimeDelta kOtherClock = webrtc::TimeDelta::Seconds(10);

  void onReport(const webrtc::TransportPacketsFeedback& report);
  /// Whether it has been there of late.
  bool isThere() const;

 private:
  void judge();

  /// A while that is judged as a whole.
  struct Period {
    webrtc::Timestamp firstSent = webrtc::Timestamp::MinusInfinity(), firstReceived = firstSent, received = firstSent;
    webrtc::DataSize in = webrtc::DataSize::Zero(), out = in;  // After the first packet.
    int arrived = 0, queued = 0;                               // Packets.
  };

  Period period_;
  rtcimp::LinkSpeed speed_;
  webrtc::Timestamp sent_ = webrtc::Timestamp::MinusInfinity();        // The last packet that was reported.
  webrtc::TimeDelta shortestWay_ = webrtc::TimeDelta::PlusInfinity();  // By the clocks of both ends.
  webrtc::Timestamp seenAt_ = webrtc::Timestamp::MinusInfinity();
  bool isTooLittle_ = false;  // What came out in the last period.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_OTHERSQUEUE_H_
