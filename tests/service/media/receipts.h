#ifndef TESTS_SERVICE_MEDIA_RECEIPTS_H_
#define TESTS_SERVICE_MEDIA_RECEIPTS_H_

#include <chrono>
#include <cstdint>
#include <memory>
#include <vector>

#include "tests/service/media/transportfeedback.h"
#include "wyl/mediaext/congestion/linkloss.h"
#include "wyl/mediaext/rsfec/rsfeccontroller.h"

namespace wyltest {

/// What becomes of the packets that go to a client, as it reports.
class Receipts {
 public:
  /// To be asked as a packet is sent, whatever its stream: the transport number under which the client will report it.
  uint16_t add(size_t bytes);
  void onReport(const TransportReport& report);

  /// The share that got lost of late.
  double loss() const { return loss_.share(); }
  /// How long the client takes to hear of a packet and to answer; 0 until it is known.
  std::chrono::microseconds roundTrip() const { return std::chrono::microseconds(roundTrip_.us()); }
  /// What parity should make up for, from 0 to 255.
  int protection() const { return protection_->loss; }

 private:
  static constexpr size_t kKept = 4096;

  std::vector<webrtc::SentPacket> sent_ = std::vector<webrtc::SentPacket>(kKept);
  int64_t sentPackets_ = 0;
  webrtc::TimeDelta roundTrip_ = webrtc::TimeDelta::Zero();
  rtcimp::LinkLoss loss_;
  std::shared_ptr<rtcimp::Protection> protection_ = std::make_shared<rtcimp::Protection>();
  rtcimp::RsfecController controller_{protection_};
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_RECEIPTS_H_
