#include "tests/service/media/rtp.h"

#include <algorithm>
#include <iterator>

namespace wyltest {
namespace {

/// Header extensions, as all clients number them.
enum Extension { kTimeOffset = 2, kSendTime = 3, kTransportNumber = 5 };

/// Types of sound: Opus, and Opus with repeats.
constexpr int kSoundTypes[] = {111, 63};

/// The two forms of header extensions (RFC 8285): one byte ahead of each, or two. The last digit of the latter is free.
constexpr uint64_t kShortForm = 0xBEDE, kLongForm = 0x1000;

std::string transportNumberAlone() {
  return numberBytes(kShortForm, 2) + numberBytes(1, 2) + numberBytes(kTransportNumber << 4 | 1, 1) + numberBytes(0, 3);
}

}  // namespace

RtpPacket::RtpPacket(const Header& header, std::string_view payload)
    : bytes_(numberBytes(0x90, 1) + numberBytes(header.type, 1) + numberBytes(header.number, 2) +
             numberBytes(header.time, 4) + numberBytes(header.ssrc, 4) + transportNumberAlone()) {
  bytes_ += payload;
}

bool RtpPacket::isWhole() const {
  if (bytes_.size() < kHeaderSize || extensions() + (hasExtensions() ? 4 : 0) > bytes_.size()) return false;
  const size_t start = extensions() + (hasExtensions() ? 4 + 4 * readNumber(field(extensions() + 2, 2)) : 0);
  const bool hasPadding = (bytes_[0] & 0x20) && start < bytes_.size();
  const size_t padding = static_cast<unsigned char>(bytes_.back());  // Counts itself.
  return hasPadding ? padding > 0 && start + padding <= bytes_.size() : start <= bytes_.size();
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
  if (findTransportNumber() == 0) {
    bytes_.replace(extensions(), payloadStart() - extensions(), transportNumberAlone());
    bytes_[0] |= 0x10;
  }
  write(findTransportNumber(), number, 2);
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

bool RtpPacket::isPadding() const {
  return (bytes_[0] & 0x20) && payload().size() == static_cast<unsigned char>(bytes_.back());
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
    if (id == kTransportNumber) found = length == 2 ? at : 0;  // The last one counts.
  });
  return found;
}

template <typename Visitor>
void RtpPacket::visitExtensions(const Visitor& visit) const {
  if (!hasExtensions()) return;
  const size_t start = extensions();
  const uint64_t form = readNumber(field(start, 2));
  const bool isShortForm = form == kShortForm;
  if (!isShortForm && (form & ~0xFull) != kLongForm) return;
  const size_t end = payloadStart(), header = isShortForm ? 1 : 2;

  for (size_t at = start + 4; at + header < end;) {
    const int first = static_cast<unsigned char>(bytes_[at]);
    if (first == 0) {  // Padding.
      ++at;
      continue;
    }
    const int id = isShortForm ? first >> 4 : first;
    const size_t length = isShortForm ? (first & 0x0f) + 1 : static_cast<unsigned char>(bytes_[at + 1]);
    const bool isEnd = isShortForm && (id == 15 || (id == 0 && length > 1));  // These ids are reserved.
    at += header;
    if (isEnd || at + length > end) return;
    visit(id, at, length);
    at += length;
  }
}

}  // namespace wyltest
