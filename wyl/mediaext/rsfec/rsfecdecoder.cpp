#include "wyl/mediaext/rsfec/rsfecdecoder.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "absl/algorithm/container.h"
#include "modules/rtp_rtcp/source/byte_io.h"
#include "modules/rtp_rtcp/source/rtp_util.h"
#include "rtc_base/numerics/sequence_number_util.h"

namespace rtcfec {
namespace {

constexpr size_t kMostGroups = 20;

uint16_t numberOf(const std::vector<uint8_t>& packet) {
  return webrtc::ByteReader<uint16_t>::ReadBigEndian(&packet[2]);
}

}  // namespace

RsfecDecoder::Packets RsfecDecoder::AddMediaPacket(std::vector<uint8_t> packet) {
  keep(std::move(packet));
  return rebuildAll();
}

RsfecDecoder::Packets RsfecDecoder::AddFecPacket(rtc::ArrayView<const uint8_t> payload, uint32_t timestamp) {
  std::optional<FecHeader> header = FecHeader::Read(payload);
  if (!header) return {};
  const GroupName name{.id = header->groupId, .timestamp = timestamp};
  for (const FecHeader::Media& media : header->media) {
    if (!newest_ || webrtc::AheadOf(media.number, *newest_)) newest_ = media.number;
  }
  if (absl::c_linear_search(finished_, name)) return {};

  auto group = absl::c_find_if(open_, [&](const FecGroup& open) { return open.name == name; });
  if (group == open_.end()) {
    if (open_.size() == kMostGroups) open_.pop_front();
    open_.push_back({.name = name, .header = *header, .parity = {}});
    group = std::prev(open_.end());
  }
  Shard parity(payload.begin() + header->Length(), payload.end());
  if (!belongs(*header, parity, *group)) return {};
  group->parity[header->shardIndex] = std::move(parity);
  return rebuildAll();
}

bool RsfecDecoder::Has(uint16_t number) const {
  const std::vector<uint8_t>& kept = packets_[number % kKeptPackets];
  return !kept.empty() && numberOf(kept) == number;
}

bool RsfecDecoder::LacksParityFor(uint16_t number, bool isPause) const {
  bool isProtected = false;
  for (const FecGroup& group : open_) {
    if (!absl::c_any_of(group.header.media, [number](const auto& media) { return media.number == number; })) continue;
    isProtected = true;
    const int last = group.header.mCount() + group.header.fCount - 1;
    if (!isPause && &group == &open_.back() && !group.parity.contains(last)) return false;
  }
  return isProtected || (newest_ && webrtc::AheadOf(*newest_, number));  // Its group has passed without a trace.
}

void RsfecDecoder::keep(std::vector<uint8_t> packet) {
  const uint16_t number = numberOf(packet);
  packets_[number % kKeptPackets] = std::move(packet);
}

const std::vector<uint8_t>* RsfecDecoder::find(const FecHeader::Media& media) const {
  const std::vector<uint8_t>& kept = packets_[media.number % kKeptPackets];
  return Has(media.number) && kept.size() == media.length ? &kept : nullptr;
}

bool RsfecDecoder::belongs(const FecHeader& header, const Shard& parity, const FecGroup& group) {
  return header.mCount() == group.header.mCount() && header.fCount == group.header.fCount &&
         (group.parity.empty() || parity.size() == group.parity.begin()->second.size());
}

bool RsfecDecoder::isReady(const FecGroup& group) const {
  const auto received = absl::c_count_if(group.header.media, [&](const auto& media) { return find(media) != nullptr; });
  return received + group.parity.size() >= group.header.media.size();
}

// A rebuilt packet may be what another group has waited for.
RsfecDecoder::Packets RsfecDecoder::rebuildAll() {
  Packets all;
  for (;;) {
    const auto ready = absl::c_find_if(open_, [&](const FecGroup& group) { return isReady(group); });
    if (ready == open_.end()) return all;
    for (std::vector<uint8_t>& packet : rebuild(*ready)) {
      all.push_back(packet);
      keep(std::move(packet));
    }
    finished_.push_back(ready->name);
    if (finished_.size() > kMostGroups) finished_.pop_front();
    open_.erase(ready);
  }
}

RsfecDecoder::Packets RsfecDecoder::rebuild(const FecGroup& group) const {
  const FecHeader& header = group.header;
  const size_t length = group.parity.begin()->second.size();
  std::vector<Shard> shards;
  for (const FecHeader::Media& media : header.media) {
    const std::vector<uint8_t>* const packet = find(media);
    shards.push_back(packet ? *packet : Shard());
    if (packet) shards.back().resize(length);
  }
  shards.resize(header.mCount() + header.fCount);
  for (const auto& [index, parity] : group.parity) shards[index] = parity;
  ReedSolomon(header.mCount(), header.fCount).Recover(shards);

  Packets rebuilt;
  for (int i = 0; i < header.mCount(); ++i) {
    const FecHeader::Media& media = header.media[i];
    if (find(media)) continue;
    shards[i].resize(media.length);
    const bool isItself = webrtc::IsRtpPacket(shards[i]) && numberOf(shards[i]) == media.number;
    if (isItself) rebuilt.push_back(std::move(shards[i]));  // Parity may be wrong, even on purpose.
  }
  return rebuilt;
}

}  // namespace rtcfec
