#include "wyl/mediaext/rsfec/rsfecreceivestream.h"

#include "modules/rtp_rtcp/source/rtp_packet_received.h"
#include "modules/rtp_rtcp/source/rtp_util.h"
#include "rtc_base/time_utils.h"

namespace rtcimp {
namespace {

/// Below, resends are few, and it costs more to wait for parity.
constexpr double kHeavyLoss = 0.12;

/// The parity of one group comes all at once.
constexpr int64_t kPauseOfGroupMs = 20;
/// After this, nobody sends any.
constexpr int64_t kLongestPauseMs = 1'000;

}  // namespace

// Rebuilt packets come here, too, and those that were sent again under an SSRC for that. The latter have lost the order
// of their extensions, and would spoil their group.
void RsfecReceiveStream::OnRtpPacket(const webrtc::RtpPacketReceived& packet) {
  const auto sent = toSender_({.number = packet.SequenceNumber(), .time = packet.Timestamp()});
  if (packet.Ssrc() != mediaSsrc_ || (decoder_.Has(sent.number) && !packet.recovered())) return;
  lateness_.onPacket(packet.SequenceNumber(), packet.recovered(), packet.Marker(), rtc::TimeMillis());
  if (packet.recovered()) return;
  webrtc::RtpPacketReceived media(packet);
  media.SetSequenceNumber(sent.number);
  media.SetTimestamp(sent.time);
  media.ZeroMutableExtensions();  // As they were when the parity was computed.
  deliver(decoder_.AddMediaPacket({media.data(), media.data() + media.size()}));
}

void RsfecReceiveStream::OnFecPacket(rtc::ArrayView<const uint8_t> packet) {
  lastParityMs_ = rtc::TimeMillis();
  webrtc::RtpPacket fec;
  if (fec.Parse(packet)) deliver(decoder_.AddFecPacket(fec.payload(), fec.Timestamp()));
}

Repair RsfecReceiveStream::repairOf(uint16_t number) const {
  const uint16_t sent = toSender_({.number = number, .time = 0}).number;
  if (decoder_.Has(sent)) return Repair::done;
  const int64_t pauseMs = rtc::TimeMillis() - lastParityMs_;
  if (pauseMs > kLongestPauseMs) return Repair::none;
  if (lateness_.missingShare() < kHeavyLoss) return Repair::failed;
  return decoder_.LacksParityFor(sent, pauseMs > kPauseOfGroupMs) ? Repair::failed : Repair::possible;
}

void RsfecReceiveStream::deliver(const rtcfec::RsfecDecoder::Packets& rebuilt) {
  for (const auto& packet : rebuilt) {
    if (webrtc::ParseRtpSsrc(packet) == mediaSsrc_) receiver_.OnRecoveredPacket(packet.data(), packet.size());
  }
}

}  // namespace rtcimp
