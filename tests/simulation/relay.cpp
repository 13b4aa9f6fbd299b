/*
 * Forwards one sender's packets to one viewer and keeps both within what the viewer's link
 * carries. Packets come in through handOn(), which passes on voice, moving pictures with parity,
 * or slow stills, and all of them leave through send(), which numbers them for the link. Reports
 * on those numbers feed the shared receipts, from which fit() decides every 50 ms whether the
 * picture is shown, how much the sender may send and whether to probe. Requests to the sender
 * travel over a simulated link, so they take time and can get lost.
 */
#include "tests/simulation/relay.h"

#include <algorithm>
#include <utility>

#include "modules/rtp_rtcp/source/rtp_util.h"
#include "tests/service/media/linkshare.h"
#include "tests/service/media/rtp.h"
#include "wyl/mediaext/rsfec/rsfecencoder.h"

namespace wyltest {
namespace {

using webrtc::DataRate;
using webrtc::TimeDelta;

constexpr DataRate kSmallPicture = DataRate::KilobitsPerSec(100);
constexpr webrtc::DataSize kRequest = webrtc::DataSize::Bytes(60);
constexpr DataRate kPlenty = DataRate::KilobitsPerSec(20'000);

DataRate rateOf(const webrtc::RateStatistics& bits, webrtc::Timestamp now) {
  return DataRate::BitsPerSec(bits.Rate(now.ms()).value_or(0));
}

}  // namespace

Relay::Relay(Simulation& simulation, Side side, Caller& sender, SimulatedLink& toSender)
    : simulation_(simulation), side_(side), sender_(sender), toSender_(toSender) {
  simulation.every(TimeDelta::Millis(50), [this] { fit(); });
  simulation.every(TimeDelta::Seconds(1), [this] { countWords(); });
}

// Rates are measured before anything is dropped, so fit() sees what the sender sends, not what the
// viewer gets.
void Relay::handOn(const Packet& packet) {
  (packet.kind == Packet::voice ? sound_ : picture_).Update(packet.size.bytes(), simulation_.now().ms());
  if (packet.kind == Packet::voice) {
    ++words_;
    lastWord_ = webrtc::ParseRtpSequenceNumber(packet.rtp);
    // The second byte of an RTP header holds the payload type.
    const bool isRepeat = packet.rtp[1] == RtpTraffic::kRepeats;
    if (!isRepeat) said_.Update(packet.size.bytes(), simulation_.now().ms());
    if (!isRepeat || takesExtras_) send(packet);
    return;
  }
  // A key frame needs nothing before it, so it ends both the wait after a pause and the viewer's
  // complaint.
  if (packet.isKeyFrame) needsKeyFrame_ = isUndecodable_ = false;
  if (!isShown_) return takesExtras_ ? showStill(packet) : void();
  if (isUndecodable_) askForKeyFrame();
  if (needsKeyFrame_) return;
  pictures_[packet.number()] = {packet, simulation_.now()};
  // Bounds the memory for repeats: packet 5000 leaves 4000 and later ones.
  pictures_.erase(pictures_.begin(), pictures_.lower_bound(packet.number() - 1000));
  send(packet);
  if (side_ == Side::bareEngine || packet.part + 1 < packet.parts) return;
  Packet parity = packet;
  parity.kind = Packet::parity;
  const double count = packet.parts * rtcfec::RsfecEncoder::Ratio(receipts_.protection());
  // Parity takes the part numbers after the picture's own and rounds up: 10 parts at a ratio of
  // 0.25 give a count of 2.5, so parts 10, 11 and 12 go out.
  for (parity.part = parity.parts; parity.part - parity.parts < count; ++parity.part) send(parity);
}

void Relay::showStill(const Packet& packet) {
  const webrtc::Timestamp now = simulation_.now();
  // Stills get half of the room, but at least 10 kbit/s: with 100 kbit/s of room, a packet of 1200
  // bytes takes 9600 / 50,000 s = 192 ms.
  const TimeDelta each = packet.size / std::max(room_ / 2, DataRate::KilobitsPerSec(10));
  if (now > stillDue_ && !packet.isKeyFrame) askForKeyFrame();
  if (now > stillDue_ && packet.isKeyFrame) {
    still_ = packet.first;
    stillDue_ = now + each * packet.parts + TimeDelta::Seconds(5);
  }
  if (packet.first != still_) return;
  // Spreads the parts over time. The check is made when each is due, so the rest of a still is
  // dropped once the moving picture is back.
  simulation_.after(each * (packet.part + 1), [=, this] {
    if (!isShown_) send(packet);
  });
}

// The flag is set even when the request is held back. While the picture is shown, handOn() then
// asks again with each packet until a key frame comes, at most every 100 ms, which makes up for a
// lost request.
void Relay::askForKeyFrame() {
  isUndecodable_ = true;
  if (simulation_.now() - askedAt_ < TimeDelta::Millis(100)) return;
  askedAt_ = simulation_.now();
  toSender_.carry(kRequest, [this] { sender_.sendKeyFrame(); });
}

void Relay::countWords() {
  // The cast keeps the difference right when numbers wrap: from 65530 to 10 is 16.
  const double said = static_cast<uint16_t>(lastWord_ - std::exchange(lastCounted_, lastWord_));
  const double arrived = said > 0 ? std::min(std::exchange(words_, 0) / said, 1.) : 1;
  // Combines the loss before and after this server: if 40 of 50 words arrive and 10 % get lost
  // afterwards, 1 - 0.8 * 0.9 = 0.28 is lost.
  const double lost = 1 - arrived * (1 - std::max(receipts_.loss(), lostElsewhere_));
  toSender_.carry(kRequest, [=, this] { sender_.hearOfLostWords(lost); });
}

void Relay::fit() {
  const webrtc::Timestamp now = simulation_.now();
  const DataRate sound = rateOf(sound_, now), picture = rateOf(picture_, now);
  const LinkUse use =
      useLink(receipts_, sound, {{.rates = {picture}, .sizes = isShown_ ? 1U : 0U, .least = kSmallPicture}});
  room_ = use.each;
  takesExtras_ = use.takesExtras;
  // The picture's share never falls below 100 kbit/s here, even when the viewer gets none. Repeats
  // are left out of the voice that is added.
  const DataRate limit = std::min(std::max(use.each, kSmallPicture) + rateOf(said_, now), kPlenty);
  toSender_.carry(kRequest, [=, this] { sender_.limit(limit); });
  if (side_ == Side::bareEngine) return;  // There is nothing to probe the way with.
  const bool fits = use.sizes.front() > 0;
  if (fits && !isShown_) {
    // The viewer has missed pictures that later ones build on, so nothing moving goes out before a
    // key frame.
    needsKeyFrame_ = true;
    askForKeyFrame();
  }
  isShown_ = fits;
  if (const auto due = receipts_.probeFor(use.wanted, !isShown_)) probe(*due);
}

void Relay::probe(const webrtc::ProbeClusterConfig& cluster) {
  const int count = cluster.target_probe_count;
  for (int i = 0; i < count; ++i) {
    // Equal packets at equal distances: 1 Mbit/s for 15 ms in 5 packets makes 375 bytes every 3
    // ms.
    simulation_.after(cluster.target_duration / count * i,
                      [=, this] { send({.size = cluster.target_data_rate * cluster.target_duration / count}); });
  }
  simulation_.after(cluster.target_duration, [this] { receipts_.endProbe(); });
}

void Relay::send(const Packet& packet) {
  if (receipts_.isBlocked()) return;
  receipts_.add(packet.size.bytes());
  // A number is taken only for what is really sent, so packets dropped while blocked do not look
  // lost in the reports.
  way_->send(packet, ++transportNumber_);
}

void Relay::onReport(const Way::Report& report) {
  // Needs a report that is not empty. Arrivals carry no numbers of their own; their places after
  // the first one stand for them.
  TransportReport told = {.first = static_cast<uint16_t>(report.front().first), .arrivals = {}};
  for (const auto& [number, arrival] : report) {
    told.arrivals.push_back(arrival ? std::optional(std::chrono::microseconds(arrival->us())) : std::nullopt);
  }
  receipts_.onReport(told);
}

void Relay::onMissing(const std::vector<int64_t>& pictureNumbers) {
  const auto roundTrip = receipts_.roundTrip() + receipts_.overtaken();
  for (const int64_t number : pictureNumbers) {
    const auto sent = pictures_.find(number);
    // A repeat needs time to arrive and to be reported, so the same packet is not sent again
    // before a round trip, plus the allowance for overtaking, has passed since it last went out.
    if (sent == pictures_.end() || simulation_.now() - sent->second.at < TimeDelta::Micros(roundTrip.count())) continue;
    if (!receipts_.mayRepeat(sent->second.packet.size.bytes())) continue;
    sent->second.at = simulation_.now();
    send(sent->second.packet);
  }
}

}  // namespace wyltest
