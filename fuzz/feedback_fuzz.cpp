#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "api/rtc_event_log/rtc_event_log.h"
#include "wyl/mediaext/congestion/losscontroller.h"
#include "wyl/mediaext/congestion/requestfilter.h"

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
      filter.filter({piece, length},
                    {.nowMs = now.ms(), .roundTripMs = news.roundTripMs, .overtakenMs = news.overtakenMs});
      continue;
    }
    webrtc::TransportPacketsFeedback report;
    for (size_t i = 0; i + 1 < length; i += 2) {
      sent.send_time = now += webrtc::TimeDelta::Millis(kind % 8);
      ++sent.sequence_number;
      take(control->OnSentPacket(sent));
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
