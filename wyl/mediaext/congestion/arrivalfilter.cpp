#include "wyl/mediaext/congestion/arrivalfilter.h"

#include "modules/rtp_rtcp/source/rtcp_packet/common_header.h"
#include "modules/rtp_rtcp/source/rtcp_packet/transport_feedback.h"

namespace rtcimp {

using webrtc::rtcp::TransportFeedback;

rtc::CopyOnWriteBuffer ArrivalFilter::filter(const rtc::CopyOnWriteBuffer& rtcp) {
  constexpr uint16_t kFarAway = 1 << 15;  // Numbers come again.
  rtc::CopyOnWriteBuffer rest;
  webrtc::rtcp::CommonHeader header;
  const uint8_t* const end = rtcp.cdata() + rtcp.size();
  for (const uint8_t* next = rtcp.cdata(); next < end && header.Parse(next, end - next); next = header.NextPacket()) {
    TransportFeedback report;
    if (header.type() != TransportFeedback::kPacketType || header.fmt() != TransportFeedback::kFeedbackMessageType ||
        !report.Parse(header)) {
      rest.AppendData(next, header.NextPacket() - next);
      continue;
    }
    for (size_t i = 0; i < report.GetPacketStatusCount(); ++i) {
      known_.reset(static_cast<uint16_t>(report.GetBaseSequence() + i + kFarAway));
    }
    TransportFeedback news;
    news.SetSenderSsrc(report.sender_ssrc());
    news.SetMediaSsrc(report.media_ssrc());
    news.SetBase(report.GetBaseSequence(), report.BaseTime());
    webrtc::Timestamp time = report.BaseTime();
    size_t count = 0;
    for (const TransportFeedback::ReceivedPacket& packet : report.GetReceivedPackets()) {
      time += packet.delta();
      if (known_.test(packet.sequence_number())) continue;
      known_.set(packet.sequence_number());
      if (news.AddReceivedPacket(packet.sequence_number(), time)) ++count;
    }
    if (count == report.GetReceivedPackets().size()) {
      rest.AppendData(next, header.NextPacket() - next);
    } else if (count > 0) {
      rest.AppendData(news.Build());
    }
  }
  return rest;
}

}  // namespace rtcimp
