#include "wyl/mediaext/congestion/congestioncall.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "api/rtc_event_log/rtc_event_log.h"
#include "api/task_queue/default_task_queue_factory.h"
#include "api/transport/field_trial_based_config.h"
#include "call/packet_receiver.h"
#include "call/rtp_transport_controller_send_factory.h"
#include "modules/rtp_rtcp/source/rtcp_packet/common_header.h"
#include "modules/rtp_rtcp/source/rtcp_packet/nack.h"
#include "modules/rtp_rtcp/source/rtcp_packet/pli.h"
#include "modules/rtp_rtcp/source/rtp_packet.h"
#include "rtc_base/thread.h"
#include "wyl/mediaext/call/calldecorator.h"

namespace {

using webrtc::TimeDelta;
using webrtc::Timestamp;
using Numbers = std::vector<uint16_t>;

constexpr uint32_t kVideo = 7;

/// Where the media engine would send a video, and hears what others ask for.
struct Engine {
  webrtc::NetworkControllerFactoryInterface* controllers = nullptr;
  webrtc::Transport* network = nullptr;
  Numbers sentAgain;
  int keyFrames = 0;
};

class EngineCall : public rtcimp::CallDecorator, private webrtc::PacketReceiver {
 public:
  EngineCall(webrtc::CallFactoryInterface& innerCalls, const webrtc::CallConfig& config, Engine& engine)
      : CallDecorator(innerCalls, config), engine_(engine) {
    engine_.controllers = config.network_controller_factory;
  }

 private:
  webrtc::VideoSendStream* CreateVideoSendStream(webrtc::VideoSendStream::Config config,
                                                 webrtc::VideoEncoderConfig) override {
    engine_.network = config.send_transport;
    return nullptr;
  }
  void DestroyVideoSendStream(webrtc::VideoSendStream*) override {}
  webrtc::PacketReceiver* Receiver() override { return this; }

  DeliveryStatus DeliverPacket(webrtc::MediaType, rtc::CopyOnWriteBuffer packet, int64_t) override {
    webrtc::rtcp::CommonHeader header;
    webrtc::rtcp::Nack lost;
    if (!header.Parse(packet.cdata(), packet.size())) return DELIVERY_PACKET_ERROR;
    if (header.type() == webrtc::rtcp::Pli::kPacketType) ++engine_.keyFrames;
    if (header.type() == lost.kPacketType && lost.Parse(header)) engine_.sentAgain = lost.packet_ids();
    return DELIVERY_OK;
  }

  Engine& engine_;
};

struct EngineCalls : webrtc::CallFactoryInterface {
  explicit EngineCalls(Engine& engine) : engine(engine) {}
  webrtc::Call* CreateCall(const webrtc::CallConfig& config) override { return new EngineCall(*inner, config, engine); }

  Engine& engine;
  const std::unique_ptr<webrtc::CallFactoryInterface> inner = webrtc::CreateCallFactory();
};

class CongestionCallTest : public testing::Test, private webrtc::Transport {
 protected:
  CongestionCallTest() {
    webrtc::VideoSendStream::Config video(this);
    video.rtp.ssrcs = {kVideo};
    call_->CreateVideoSendStream(std::move(video), {});

    webrtc::NetworkControllerConfig config;
    config.event_log = &log_;
    config.constraints.at_time = now_;
    config.constraints.starting_rate = webrtc::DataRate::KilobitsPerSec(1000);
    controller_ = engine_.controllers->Create(config);
    static_cast<void>(controller_->OnNetworkAvailability({.at_time = now_, .network_available = true}));
  }

  void send(uint16_t number) {
    webrtc::RtpPacket packet;
    packet.SetSsrc(kVideo);
    packet.SetSequenceNumber(number);
    engine_.network->SendRtp(packet.data(), packet.size(), {});
  }

  /// Each packet takes longer than the one before.
  void narrow() {
    for (int i = 1; i <= 100; ++i) {
      webrtc::TransportPacketsFeedback feedback;
      webrtc::PacketResult& packet = feedback.packet_feedbacks.emplace_back();
      packet.sent_packet.sequence_number = i;
      packet.sent_packet.size = webrtc::DataSize::Bytes(1000);
      packet.sent_packet.send_time = now_ + TimeDelta::Millis(8 * i);
      packet.receive_time = feedback.feedback_time = now_ + TimeDelta::Millis(32 * i);
      static_cast<void>(controller_->OnSentPacket(packet.sent_packet));
      static_cast<void>(controller_->OnProcessInterval({.at_time = feedback.feedback_time}));
      static_cast<void>(controller_->OnTransportPacketsFeedback(feedback));
    }
  }

  /// What the media engine hears of it.
  Numbers askFor(Numbers numbers) {
    webrtc::rtcp::Nack request;
    request.SetMediaSsrc(kVideo);
    request.SetPacketIds(std::move(numbers));
    engine_.sentAgain.clear();
    call_->Receiver()->DeliverPacket(webrtc::MediaType::ANY, rtc::CopyOnWriteBuffer(request.Build()), -1);
    return engine_.sentAgain;
  }

 private:
  bool SendRtp(const uint8_t*, size_t, const webrtc::PacketOptions&) override { return true; }
  bool SendRtcp(const uint8_t*, size_t) override { return true; }

  std::unique_ptr<webrtc::Call> makeCall() {
    webrtc::CallConfig config(&log_);
    config.trials = &trials_;
    config.task_queue_factory = queues_.get();
    config.rtp_transport_controller_send_factory = &transports_;
    return std::unique_ptr<webrtc::Call>(calls_->CreateCall(config));
  }

  rtc::AutoThread thread_;
  webrtc::RtcEventLogNull log_;
  const webrtc::FieldTrialBasedConfig trials_;
  const std::unique_ptr<webrtc::TaskQueueFactory> queues_ = webrtc::CreateDefaultTaskQueueFactory();
  webrtc::RtpTransportControllerSendFactory transports_;
  Timestamp now_ = Timestamp::Seconds(1000);

 protected:
  Engine engine_;

 private:
  const std::unique_ptr<webrtc::CallFactoryInterface> calls_ =
      rtcimp::CreateCongestionCallFactory(std::make_unique<EngineCalls>(engine_));
  const std::unique_ptr<webrtc::Call> call_ = makeCall();
  std::unique_ptr<webrtc::NetworkControllerInterface> controller_;
};

TEST_F(CongestionCallTest, ALinkThatNarrowsGetsAKeyFrameAndNothingOlder) {
  send(1);
  EXPECT_EQ(askFor({1}), Numbers{1});
  send(2);
  narrow();
  EXPECT_EQ(askFor({2}), Numbers{});
  EXPECT_EQ(engine_.keyFrames, 1);
  send(3);
  EXPECT_EQ(askFor({2, 3}), Numbers{3});
}

}  // namespace
