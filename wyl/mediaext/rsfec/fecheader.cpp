#include "wyl/mediaext/rsfec/fecheader.h"

#include <algorithm>

#include "modules/rtp_rtcp/source/byte_io.h"

namespace rtcfec {
namespace {

constexpr size_t kFixedLength = 6;
constexpr size_t kRtpHeaderLength = 12;

uint16_t read16(const uint8_t* from) { return webrtc::ByteReader<uint16_t>::ReadBigEndian(from); }
void write16(uint8_t* to, uint16_t value) { webrtc::ByteWriter<uint16_t>::WriteBigEndian(to, value); }

bool makesSense(const FecHeader& header, size_t shardLength) {
  if (!ReedSolomon::IsPossible(header.mCount(), header.fCount)) return false;
  if (header.shardIndex < header.mCount() || header.shardIndex >= header.mCount() + header.fCount) return false;
  std::vector<uint16_t> numbers;
  for (const FecHeader::Media& packet : header.media) {
    if (packet.length < kRtpHeaderLength || packet.length > shardLength) return false;
    numbers.push_back(packet.number);
  }
  std::sort(numbers.begin(), numbers.end());
  return std::adjacent_find(numbers.begin(), numbers.end()) == numbers.end();
}

}  // namespace

std::optional<FecHeader> FecHeader::Read(rtc::ArrayView<const uint8_t> payload) {
  if (payload.size() < kFixedLength) return std::nullopt;
  FecHeader header;
  header.media.resize(payload[1]);
  header.fCount = payload[2];
  header.shardIndex = payload[3];
  header.groupId = read16(&payload[4]);
  if (payload.size() < header.Length()) return std::nullopt;
  const uint8_t* from = payload.data() + kFixedLength;
  for (Media& packet : header.media) {
    packet = {.number = read16(from), .length = read16(from + 2)};
    from += 4;
  }
  if (!makesSense(header, payload.size() - header.Length())) return std::nullopt;
  return header;
}

std::vector<uint8_t> FecHeader::PayloadWith(const Shard& parity) const {
  std::vector<uint8_t> payload(Length());
  payload[1] = media.size();
  payload[2] = fCount;
  payload[3] = shardIndex;
  write16(&payload[4], groupId);
  uint8_t* to = payload.data() + kFixedLength;
  for (const Media& packet : media) {
    write16(to, packet.number);
    write16(to + 2, packet.length);
    to += 4;
  }
  payload.insert(payload.end(), parity.begin(), parity.end());
  return payload;
}

}  // namespace rtcfec
