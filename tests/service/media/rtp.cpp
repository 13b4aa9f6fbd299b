#include "tests/service/media/rtp.h"

#include <algorithm>

namespace wyltest {
namespace {

constexpr size_t kHeaderSize = 12;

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
  if (position != 0) write(position, number);
}

size_t RtpPacket::findTransportNumber() const {
  const bool hasExtensions = bytes_[0] & 0x10;
  if (!hasExtensions) return 0;
  const size_t start = kHeaderSize + 4 * (bytes_[0] & 0x0f);
  const bool isShortForm = readNumber(field(start, 2)) == 0xBEDE;  // RFC 8285: one byte ahead of each, or two.
  const size_t end = std::min(start + 4 + 4 * readNumber(field(start + 2, 2)), bytes_.size());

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
