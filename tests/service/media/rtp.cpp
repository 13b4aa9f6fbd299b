#include "tests/service/media/rtp.h"

#include <algorithm>

namespace wyltest {
namespace {

/// The clients' descriptions say which extension is the transport number, and nobody shows them to this server. But no
/// other one has this length.
constexpr size_t kTransportNumberSize = 2;

}  // namespace

std::optional<uint16_t> RtpPacket::transportNumber() const {
  const size_t position = findTransportNumber();
  if (position == 0) return std::nullopt;
  return readNumber(field(position, 2));
}

void RtpPacket::setTransportNumber(uint16_t number) {
  const size_t position = findTransportNumber();
  if (position != 0) write(position, number, 2);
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
  const std::string_view start = field(payload(), 16);
  if (start.size() < 4) return false;
  constexpr int kSeveralUnits = 24;  // RFC 6184; the first unit follows its length.
  constexpr int kParameters = 7;
  const int unit = start[0] & 0x1f;
  const bool isH264 = (unit == kSeveralUnits ? start[3] & 0x1f : unit) == kParameters;
  return isH264 || start.find("\x9d\x01\x2a") != std::string_view::npos;  // RFC 6386.
}

size_t RtpPacket::payload() const {
  if (!hasExtensions()) return extensions();
  return std::min(extensions() + 4 + 4 * readNumber(field(extensions() + 2, 2)), bytes_.size());
}

size_t RtpPacket::findPicture() const {
  // RFC 7741: each of these bits announces the next byte. The first is never set in H.264.
  const std::string_view start = field(payload(), 4);
  const bool isThere = start.size() == 4 && (start[0] & start[1] & start[2] & 0x80);
  return isThere ? payload() + 2 : 0;
}

size_t RtpPacket::findTransportNumber() const {
  if (!hasExtensions()) return 0;
  const size_t start = extensions();
  const bool isShortForm = readNumber(field(start, 2)) == 0xBEDE;  // RFC 8285: one byte ahead of each, or two.
  const size_t end = payload();

  for (size_t at = start + 4; at + 1 < end;) {
    const int first = static_cast<unsigned char>(bytes_[at]);
    if (first == 0) {  // Padding.
      ++at;
      continue;
    }
    const size_t length = isShortForm ? (first & 0x0f) + 1 : static_cast<unsigned char>(bytes_[at + 1]);
    at += isShortForm ? 1 : 2;
    if (length == kTransportNumberSize && at + length <= end) return at;
    at += length;
  }
  return 0;
}

}  // namespace wyltest
