#include "wyl/mediaext/congestion/arrivalfilter.h"

#include <algorithm>

#include "modules/rtp_rtcp/source/byte_io.h"
#include "modules/rtp_rtcp/source/rtcp_packet/common_header.h"
#include "modules/rtp_rtcp/source/rtcp_packet/transport_feedback.h"

namespace rtcimp {

using webrtc::rtcp::TransportFeedback;

namespace {

/// Nobody says so often what has become of a packet. A few bytes say it of 65,000, which takes a while to read.
constexpr int64_t kMostOften = 100, kMostAtFirst = 10'000;

/// Of how many packets a report says something.
int64_t countOf(const webrtc::rtcp::CommonHeader& header) {
  constexpr size_t kPosition = 10;
  if (header.payload_size_bytes() < kPosition + 2) return 0;
  return webrtc::ByteReader<uint16_t>::ReadBigEndian(header.payload() + kPosition);
}

}  // namespace

rtc::CopyOnWriteBuffer ArrivalFilter::filter(const rtc::CopyOnWriteBuffer& rtcp, int64_t sent) {
  constexpr uint16_t kFarAway = 1 << 15;  // Numbers come again.
  rtc::CopyOnWriteBuffer rest;
  webrtc::rtcp::CommonHeader header;
  const uint8_t* const end = rtcp.cdata() + rtcp.size();
  for (const uint8_t* next = rtcp.cdata(); next < end && header.Parse(next, end - next); next = header.NextPacket()) {
    if (header.type() != TransportFeedback::kPacketType || header.fmt() != TransportFeedback::kFeedbackMessageType) {
      rest.AppendData(next, header.NextPacket() - next);
      continue;
    }
    const int64_t reported = reported_ + countOf(header);
    TransportFeedback report;
    if (reported > kMostAtFirst + kMostOften * sent || !report.Parse(header)) continue;
    reported_ = reported;
    for (size_t i = 0; i < report.GetPacketStatusCount(); ++i) {
      known_.reset(static_cast<uint16_t>(report.GetBaseSequence() + i + kFarAway));
    }
    // The engine puts the report's own time somewhere on its clock, and must not get before the beginning of that.
    webrtc::Timestamp time = report.BaseTime(), first = time;
    for (const TransportFeedback::ReceivedPacket& packet : report.GetReceivedPackets()) {
      first = std::min(first, time += packet.delta());
    }
    TransportFeedback news;
    news.SetSenderSsrc(report.sender_ssrc());
    news.SetMediaSsrc(report.media_ssrc());
    news.SetBase(report.GetBaseSequence(), first);
    time = report.BaseTime();
    size_t count = 0;
    for (const TransportFeedback::ReceivedPacket& packet : report.GetReceivedPackets()) {
      time += packet.delta();
      if (known_.test(packet.sequence_number())) continue;
      known_.set(packet.sequence_number());
      if (news.AddReceivedPacket(packet.sequence_number(), time)) ++count;
    }
    if (count == report.GetReceivedPackets().size() && first == report.BaseTime()) {
      rest.AppendData(next, header.NextPacket() - next);
    } else if (count > 0) {
      rest.AppendData(news.Build());
    }
  }
  return rest;
}

}  // namespace rtcimp
