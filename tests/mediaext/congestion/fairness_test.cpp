#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <memory>
#include <vector>

#include "api/rtc_event_log/rtc_event_log.h"
#include "wyl/mediaext/congestion/losscontroller.h"

namespace {

using webrtc::DataRate;
using webrtc::DataSize;
using webrtc::TimeDelta;
using webrtc::Timestamp;

constexpr TimeDelta kWay = TimeDelta::Millis(25), kPicture = TimeDelta::Millis(33), kReport = TimeDelta::Millis(50);
constexpr DataRate kLink = DataRate::KilobitsPerSec(2000);

/// Who sends as much as he may, in pictures, over a link where packets wait for those of others.
class Caller {
 public:
  Caller(Timestamp now, Timestamp& linkIsFree) : linkIsFree_(linkIsFree), nextPicture_(now), nextReport_(now) {
    static webrtc::RtcEventLogNull eventLog;
    webrtc::NetworkControllerConfig config;
    config.event_log = &eventLog;
    config.constraints.at_time = now;
    config.constraints.starting_rate = target_;
    controller_ = factory_->Create(config);
    take(controller_->OnNetworkAvailability({.at_time = now, .network_available = true}));
  }

  void work(Timestamp now) {
    if (now >= nextPicture_) {
      waiting_ += target_ * kPicture;
      nextPicture_ += kPicture;
    }
    for (; !waiting_.IsZero() && paced_ <= now;
         paced_ = std::max(paced_, now) + underWay_.back().sent_packet.size / pace_) {
      send(std::min(waiting_, DataSize::Bytes(1200)), now);
    }
    if (now >= nextReport_) report(now);
  }
  DataSize sent() const { return sent_; }

 private:
  void send(DataSize size, Timestamp now) {
    waiting_ -= size;
    sent_ += size;
    linkIsFree_ = std::max(linkIsFree_, now) + size / kLink;
    webrtc::PacketResult packet;
    packet.sent_packet = {.send_time = now, .size = size, .sequence_number = ++number_};
    packet.receive_time = linkIsFree_ + kWay;
    underWay_.push_back(packet);
    take(controller_->OnSentPacket(packet.sent_packet));
  }
  void report(Timestamp now) {
    nextReport_ += kReport;
    webrtc::TransportPacketsFeedback feedback;
    feedback.feedback_time = now;
    for (; !underWay_.empty() && underWay_.front().receive_time + kWay <= now; underWay_.pop_front()) {
      feedback.packet_feedbacks.push_back(underWay_.front());
    }
    if (!feedback.packet_feedbacks.empty()) take(controller_->OnTransportPacketsFeedback(feedback));
    take(controller_->OnProcessInterval({.at_time = now}));
  }
  void take(const webrtc::NetworkControlUpdate& update) {
    if (update.target_rate) target_ = update.target_rate->target_rate;
    if (update.pacer_config) pace_ = update.pacer_config->data_rate();
  }

  rtcimp::LinkNews news_;
  const std::unique_ptr<webrtc::NetworkControllerFactoryInterface> factory_ =
      rtcimp::CreateLossControllerFactory([] { return TimeDelta::Zero(); }, news_);
  std::unique_ptr<webrtc::NetworkControllerInterface> controller_;
  Timestamp& linkIsFree_;
  Timestamp nextPicture_, nextReport_, paced_ = Timestamp::MinusInfinity();
  DataRate target_ = DataRate::KilobitsPerSec(300), pace_ = target_;
  DataSize waiting_ = DataSize::Zero(), sent_ = waiting_;
  std::deque<webrtc::PacketResult> underWay_;
  int64_t number_ = 0;
};

TEST(FairnessTest, WhoWasThereFirstLeavesHalfOfTheLinkToOthers) {
  for (const int pause : {9'990, 10'000, 10'010, 10'020}) {
    auto now = Timestamp::Seconds(1000), linkIsFree = now;
    Caller first(now, linkIsFree);
    const auto callUntil = [&](Timestamp end, Caller* second) {
      for (; now < end; now += TimeDelta::Millis(1)) {
        first.work(now);
        if (second) second->work(now);
      }
    };
    callUntil(now + TimeDelta::Millis(pause), nullptr);
    Caller second(now, linkIsFree);
    callUntil(now + TimeDelta::Seconds(15), &second);
    const DataSize before = first.sent(), secondsBefore = second.sent();
    callUntil(now + TimeDelta::Seconds(30), &second);
    const double ratio = (first.sent() - before) / (second.sent() - secondsBefore);
    EXPECT_GT(ratio, 0.8);
    EXPECT_LT(ratio, 1.25);
  }
}

}  // namespace
