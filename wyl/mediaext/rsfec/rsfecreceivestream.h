#ifndef WYL_MEDIAEXT_RSFEC_RSFECRECEIVESTREAM_H_
#define WYL_MEDIAEXT_RSFEC_RSFECRECEIVESTREAM_H_

#include <functional>
#include <utility>
#include <vector>

#include "call/flexfec_receive_stream.h"
#include "modules/rtp_rtcp/include/rtp_rtcp_defines.h"
#include "wyl/mediaext/call/streampace.h"
#include "wyl/mediaext/rsfec/lateness.h"
#include "wyl/mediaext/rsfec/resendrequests.h"
#include "wyl/mediaext/rsfec/rsfecdecoder.h"

namespace rtcimp {

/// Rebuilds the lost packets of one received video stream. It takes the place of the media engine's FlexFEC stream, so
/// that it sees the video's packets, and hands everything else on to one.
class RsfecReceiveStream : public webrtc::FlexfecReceiveStream {
 public:
  /// Parity knows packets as they were sent, and the media engine may have other numbers and times for them.
  using ToSender = std::function<StreamPace::Position(StreamPace::Position taken)>;

  RsfecReceiveStream(uint32_t mediaSsrc, ToSender toSender, FlexfecReceiveStream& counter,
                     webrtc::RecoveredPacketReceiver& receiver)
      : mediaSsrc_(mediaSsrc), toSender_(std::move(toSender)), counter_(counter), receiver_(receiver) {}

  FlexfecReceiveStream& counter() { return counter_; }
  uint32_t mediaSsrc() const { return mediaSsrc_; }
  Lateness& lateness() { return lateness_; }

  Repair repairOf(uint16_t number) const;

  /// A packet of the video stream.
  void OnRtpPacket(const webrtc::RtpPacketReceived& packet) override;
  /// A packet of the FEC stream.
  void OnFecPacket(rtc::ArrayView<const uint8_t> packet);

  void SetRtcpMode(webrtc::RtcpMode mode) override { counter_.SetRtcpMode(mode); }
  void SetPayloadType(int type) override { counter_.SetPayloadType(type); }
  int payload_type() const override { return counter_.payload_type(); }
  void SetRtpExtensions(std::vector<webrtc::RtpExtension> extensions) override {
    counter_.SetRtpExtensions(std::move(extensions));
  }
  webrtc::RtpHeaderExtensionMap GetRtpExtensionMap() const override { return counter_.GetRtpExtensionMap(); }
  bool transport_cc() const override { return counter_.transport_cc(); }
  void SetTransportCc(bool isOn) override { counter_.SetTransportCc(isOn); }

 private:
  void deliver(const rtcfec::RsfecDecoder::Packets& rebuilt);

  const uint32_t mediaSsrc_;
  const ToSender toSender_;
  FlexfecReceiveStream& counter_;
  webrtc::RecoveredPacketReceiver& receiver_;
  rtcfec::RsfecDecoder decoder_;
  Lateness lateness_;
  int64_t lastParityMs_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_RSFEC_RSFECRECEIVESTREAM_H_
