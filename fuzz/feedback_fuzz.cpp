#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "api/rtc_event_log/rtc_event_log.h"
#include "modules/congestion_controller/rtp/transport_feedback_adapter.h"
#include "modules/rtp_rtcp/source/rtcp_packet/common_header.h"
#include "modules/rtp_rtcp/source/rtcp_packet/transport_feedback.h"
#include "wyl/mediaext/congestion/arrivalfilter.h"
#include "wyl/mediaext/congestion/losscontroller.h"
#include "wyl/mediaext/congestion/requestfilter.h"

namespace {

/// From what the media engine hears of packets to what its congestion control does.
class Reports {
 public:
  void onSent(const webrtc::SentPacket& packet) {
    const auto number = static_cast<uint16_t>(packet.sequence_number);
    webrtc::RtpPacketSendInfo info;
    info.transport_sequence_number = number;
    info.length = packet.size.bytes();
    adapter_.AddPacket(info, /*overhead_bytes=*/0, packet.send_time);
    adapter_.ProcessSentPacket({number, packet.send_time.ms(), {}});
    filter_.onSent(number);
  }
  rtc::CopyOnWriteBuffer filter(const rtc::CopyOnWriteBuffer& rtcp) { return filter_.filter(rtcp); }
  template <typename Take>
  void read(const rtc::CopyOnWriteBuffer& rtcp, webrtc::Timestamp now, const Take& take) {
    webrtc::rtcp::CommonHeader header;
    const uint8_t* const end = rtcp.cdata() + rtcp.size();
    for (const uint8_t* next = rtcp.cdata(); next < end && header.Parse(next, end - next); next = header.NextPacket()) {
      const auto report = webrtc::rtcp::TransportFeedback::ParseFrom(next, header.NextPacket() - next);
      const auto news = report ? adapter_.ProcessTransportFeedback(*report, now) : absl::nullopt;
      if (news) take(*news);
    }
  }

 private:
  rtcimp::ArrivalFilter filter_;
  webrtc::TransportFeedbackAdapter adapter_;
};

}  // namespace

/// What others say of the packets that a call sends. Each piece follows a byte that says what it is, and its length:
/// RTCP, or a report on as many packets as it has pairs of bytes. Such a pair is the time in ms from the last arrival
/// to this one, or 0 for a packet that did not arrive, of which the next report may say something else.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static webrtc::RtcEventLogNull log;
  auto now = webrtc::Timestamp::Seconds(100);
  rtcimp::LinkNews news;
  const auto controls = rtcimp::CreateLossControllerFactory([] { return webrtc::TimeDelta::Zero(); }, news);
  webrtc::NetworkControllerConfig config;
  config.event_log = &log;
  config.constraints.at_time = now;
  config.constraints.starting_rate = webrtc::DataRate::KilobitsPerSec(1000);
  config.stream_based_config.max_total_allocated_bitrate = webrtc::DataRate::KilobitsPerSec(3000);
  const auto control = controls->Create(config);
  const auto take = [](const webrtc::NetworkControlUpdate& update) {
    if (update.pacer_config && update.pacer_config->data_rate().IsZero()) std::abort();  // As the media engine does.
  };
  take(control->OnNetworkAvailability({.at_time = now, .network_available = true}));

  rtcimp::RequestFilter filter;
  Reports reports;
  std::vector<webrtc::PacketResult> packets;
  webrtc::SentPacket sent;
  sent.size = webrtc::DataSize::Bytes(1000);
  int64_t arrivedMs = 0;
  while (size >= 3) {
    const uint8_t kind = data[0];
    const size_t length = std::min<size_t>(data[1] << 8 | data[2], size - 3);
    const uint8_t* const piece = data + 3;
    data += 3 + length;
    size -= 3 + length;
    if (kind % 8 == 0) {
      const rtc::CopyOnWriteBuffer rtcp =
          filter.filter(reports.filter({piece, length}),
                        {.nowMs = now.ms(), .roundTripMs = news.roundTripMs, .overtakenMs = news.overtakenMs});
      reports.read(rtcp, now, [&](const auto& report) { take(control->OnTransportPacketsFeedback(report)); });
      continue;
    }
    webrtc::TransportPacketsFeedback report;
    for (size_t i = 0; i + 1 < length; i += 2) {
      sent.send_time = now += webrtc::TimeDelta::Millis(kind % 8);
      ++sent.sequence_number;
      take(control->OnSentPacket(sent));
      reports.onSent(sent);
      packets.emplace_back().sent_packet = sent;
      webrtc::PacketResult& packet = packets[i / 2];
      const auto step = static_cast<int16_t>(piece[i] << 8 | piece[i + 1]);
      arrivedMs = std::max<int64_t>(arrivedMs + step, 0);
      if (step != 0) packet.receive_time = webrtc::Timestamp::Millis(arrivedMs);
      report.packet_feedbacks.push_back(packet);
    }
    std::erase_if(packets, [](const auto& packet) { return packet.IsReceived(); });
    report.feedback_time = now;
    if (!report.packet_feedbacks.empty()) take(control->OnTransportPacketsFeedback(report));
    take(control->OnProcessInterval({.at_time = now}));
  }
  return 0;
}
