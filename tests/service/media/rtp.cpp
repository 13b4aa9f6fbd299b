#include "tests/service/media/rtp.h"

#include <algorithm>
#include <iterator>

namespace wyltest {
namespace {

/// Header extensions, as all clients number them.
enum Extension { kTimeOffset = 2, kSendTime = 3, kTransportNumber = 5 };

/// Types of sound: Opus, and Opus with repeats.
constexpr int kSoundTypes[] = {111, 63};

}  // namespace

RtpPacket::RtpPacket(const Header& header, std::string_view payload)
    : bytes_(numberBytes(0x90, 1) + numberBytes(header.type, 1) + numberBytes(header.number, 2) +
             numberBytes(header.time, 4) + numberBytes(header.ssrc, 4) + numberBytes(0xBEDE0001, 4) +
             numberBytes(kTransportNumber << 4 | 1, 1) + numberBytes(0, 3)) {
  bytes_ += payload;
}

bool RtpPacket::isWhole() const {
  return bytes_.size() >= kHeaderSize && extensions() + (hasExtensions() ? 4 : 0) <= bytes_.size();
}

bool RtpPacket::isSound() const {
  return std::find(std::begin(kSoundTypes), std::end(kSoundTypes), type()) != std::end(kSoundTypes);
}

std::optional<uint16_t> RtpPacket::transportNumber() const {
  const size_t position = findTransportNumber();
  if (position == 0) return std::nullopt;
  return readNumber(field(position, 2));
}

void RtpPacket::setTransportNumber(uint16_t number) {
  const size_t position = findTransportNumber();
  if (position != 0) write(position, number, 2);
}

std::vector<uint8_t> RtpPacket::lasting() const {
  std::vector<uint8_t> bytes(bytes_.begin(), bytes_.end());
  visitExtensions([&](int id, size_t at, size_t length) {
    if (id == kTimeOffset || id == kSendTime || id == kTransportNumber) std::fill_n(bytes.begin() + at, length, 0);
  });
  return bytes;
}

uint16_t RtpPacket::picture() const {
  const size_t position = findPicture();
  return position == 0 ? 0 : readNumber(field(position, 2)) & 0x7fff;
}

void RtpPacket::setPicture(uint16_t number) {
  const size_t position = findPicture();
  if (position != 0) write(position, number | 0x8000, 2);
}

bool RtpPacket::beginsKeyFrame() const {
  // Nobody tells this server the codec, but no packet of one looks like such a packet of the other.
  const std::string_view start = payload().substr(0, 16);
  if (start.size() < 4) return false;
  constexpr int kSeveralUnits = 24;  // RFC 6184; the first unit follows its length.
  constexpr int kParameters = 7;
  const int unit = start[0] & 0x1f;
  const bool isH264 = (unit == kSeveralUnits ? start[3] & 0x1f : unit) == kParameters;
  return isH264 || start.find("\x9d\x01\x2a") != std::string_view::npos;  // RFC 6386.
}

size_t RtpPacket::payloadStart() const {
  if (!hasExtensions()) return extensions();
  return std::min(extensions() + 4 + 4 * readNumber(field(extensions() + 2, 2)), bytes_.size());
}

size_t RtpPacket::findPicture() const {
  // RFC 7741: each of these bits announces the next byte. The first is never set in H.264.
  const std::string_view start = payload().substr(0, 4);
  const bool isThere = start.size() == 4 && (start[0] & start[1] & start[2] & 0x80);
  return isThere ? payloadStart() + 2 : 0;
}

size_t RtpPacket::findTransportNumber() const {
  size_t found = 0;
  visitExtensions([&](int id, size_t at, size_t length) {
    if (id == kTransportNumber && length == 2) found = at;
  });
  return found;
}

template <typename Visitor>
void RtpPacket::visitExtensions(const Visitor& visit) const {
  if (!hasExtensions()) return;
  const size_t start = extensions();
  const bool isShortForm = readNumber(field(start, 2)) == 0xBEDE;  // RFC 8285: one byte ahead of each, or two.
  const size_t end = payloadStart();

  for (size_t at = start + 4; at + 1 < end;) {
    const int first = static_cast<unsigned char>(bytes_[at]);
    if (first == 0) {  // Padding.
      ++at;
      continue;
    }
    const size_t length = isShortForm ? (first & 0x0f) + 1 : static_cast<unsigned char>(bytes_[at + 1]);
    at += isShortForm ? 1 : 2;
    if (at + length <= end) visit(isShortForm ? first >> 4 : first, at, length);
    at += length;
  }
}

}  // namespace wyltest
