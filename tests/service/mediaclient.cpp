#include "tests/service/mediaclient.h"

#include <algorithm>
#include <chrono>

#include "tests/service/media/rtcp.h"

namespace wyltest {
namespace {

constexpr int kMostReports = 31;

}  // namespace

void MediaClient::count(std::string_view packet) {
  const RtpPacket sent{std::string(packet)};
  if (isRtp(packet) && sent.isWhole()) sentBy[sent.ssrc()].add(sent);
}

std::vector<RtpPacket> MediaClient::receive(const RtpPacket& packet) {
  if (const auto number = packet.transportNumber()) feedback.add(*number, std::chrono::steady_clock::now());
  const uint32_t ssrc = packet.ssrc();
  MediaStream& stream = streams[ssrc];
  if (!isParity(packet)) {
    lastSsrc_ = ssrc;
    return stream.add(packet);
  }
  stream.add(packet);  // To be counted.
  return streams[ssrc - 1].addParity(packet);
}

void MediaClient::report(const std::function<double(const MediaStream&)>& lossBehind) {
  std::string reports, requests, requestsAgain;
  int count = 0;
  for (auto& [ssrc, stream] : streams) {
    if (stream.reception.isReportDue() && count < kMostReports) {
      reports += stream.reception.report(ssrc, lossBehind(stream));
      ++count;
    }
    const std::vector<uint16_t> missing = stream.missing();
    if (missing.empty()) continue;
    requests += packetRequest(ssrc, missing);
    if (stream.isProtected()) requestsAgain += packetRequest(ssrc, missing);  // On a bad link they get lost, too.
  }
  link.send(rtcpPacket(RtcpType::kReceiverReport, count, reports) + feedback.take(lastSsrc_) + requests);
  if (!requestsAgain.empty()) link.send(requestsAgain);
}

bool MediaClient::isComplete() const {
  return std::all_of(streams.begin(), streams.end(), [](const auto& entry) { return entry.second.isComplete(); });
}

void MediaClient::send(RtpPacket packet, Delivery& delivery) {
  if (!link.isReady()) return;
  delivery.adapt(packet);
  const bool isProtected = parityType_ != 0 && !packet.isSound();
  std::vector<RtpPacket> parity;
  if (isProtected) parity = delivery.parity.add(packet, receipts.protection(), parityType_);
  sendNumbered(std::move(packet));
  for (RtpPacket& next : parity) sendNumbered(std::move(next));
}

void MediaClient::sendNumbered(RtpPacket packet) {
  packet.setTransportNumber(receipts.add(packet.bytes().size()));
  RtpTraffic& traffic = sentTo[packet.ssrc()];
  traffic.add(packet);
  if (lossInterval != 0 && traffic.packets % lossInterval == 0) return;
  link.send(packet.bytes());
}

}  // namespace wyltest
