#include "wyl/mediaext/congestion/arrivalfilter.h"

#include <algorithm>

#include "modules/rtp_rtcp/source/byte_io.h"
#include "modules/rtp_rtcp/source/rtcp_packet/common_header.h"
#include "modules/rtp_rtcp/source/rtcp_packet/transport_feedback.h"

namespace rtcimp {
namespace {

using webrtc::rtcp::TransportFeedback;

constexpr uint16_t kFarAway = 1 << 15;  // Numbers come again.

/// Nobody says so often what has become of a packet. A few bytes say it of 65,000, which takes a while to read.
constexpr int64_t kMostOften = 100, kMostAtFirst = 10'000;

/// Where a report says on which packets it is.
constexpr size_t kFirst = 8, kCount = 10, kShortest = 16;

/// Of what it tells, its own time included: the engine puts that somewhere on its clock, and must not get before the
/// beginning of it.
webrtc::Timestamp earliestOf(const TransportFeedback& report) {
  webrtc::Timestamp time = report.BaseTime(), earliest = time;
  for (const TransportFeedback::ReceivedPacket& packet : report.GetReceivedPackets()) {
    earliest = std::min(earliest, time += packet.delta());
  }
  return earliest;
}

}  // namespace

void ArrivalFilter::onSent(uint16_t number) {
  const auto step = static_cast<uint16_t>(number - sent_);
  if (step < kFarAway) sent_ += step;
}

/// What the media engine hears of later packets, it takes for the next turn of the numbers, and those that are sent
/// then for old ones.
bool ArrivalFilter::isPossible(uint16_t first, uint16_t count) const {
  const auto sentSince = static_cast<uint16_t>(sent_ - first);
  return sentSince < kFarAway && count <= sentSince + 1 && reported_ + count <= kMostAtFirst + kMostOften * sent_;
}

rtc::CopyOnWriteBuffer ArrivalFilter::filter(const rtc::CopyOnWriteBuffer& rtcp) {
  rtc::CopyOnWriteBuffer rest;
  webrtc::rtcp::CommonHeader header;
  const uint8_t* const end = rtcp.cdata() + rtcp.size();
  for (const uint8_t* next = rtcp.cdata(); next < end && header.Parse(next, end - next); next = header.NextPacket()) {
    if (header.type() != TransportFeedback::kPacketType || header.fmt() != TransportFeedback::kFeedbackMessageType) {
      rest.AppendData(next, header.NextPacket() - next);
      continue;
    }
    if (header.payload_size_bytes() < kShortest) continue;
    const auto first = webrtc::ByteReader<uint16_t>::ReadBigEndian(header.payload() + kFirst);
    const auto all = webrtc::ByteReader<uint16_t>::ReadBigEndian(header.payload() + kCount);
    TransportFeedback report;
    if (!isPossible(first, all) || !report.Parse(header)) continue;
    reported_ += all;
    for (int i = 0; i < all; ++i) known_.reset(static_cast<uint16_t>(first + i + kFarAway));
    const webrtc::Timestamp earliest = earliestOf(report);
    TransportFeedback news;
    news.SetSenderSsrc(report.sender_ssrc());
    news.SetMediaSsrc(report.media_ssrc());
    news.SetBase(first, earliest);
    webrtc::Timestamp time = report.BaseTime();
    size_t count = 0;
    for (const TransportFeedback::ReceivedPacket& packet : report.GetReceivedPackets()) {
      time += packet.delta();
      if (known_.test(packet.sequence_number())) continue;
      known_.set(packet.sequence_number());
      if (news.AddReceivedPacket(packet.sequence_number(), time)) ++count;
    }
    if (count == report.GetReceivedPackets().size() && earliest == report.BaseTime()) {
      rest.AppendData(next, header.NextPacket() - next);
    } else if (count > 0) {
      rest.AppendData(news.Build());
    }
  }
  return rest;
}

}  // namespace rtcimp
