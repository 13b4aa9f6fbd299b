#ifndef TESTS_SERVICE_MEDIA_RTP_H_
#define TESTS_SERVICE_MEDIA_RTP_H_

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tests/service/net/numbers.h"

namespace wyltest {

/// A packet of RTP (RFC 3550).
class RtpPacket {
 public:
  explicit RtpPacket(std::string bytes) : bytes_(std::move(bytes)) {}

  struct Header {
    int type;
    uint16_t number;
    uint32_t time;
    uint32_t ssrc;
  };
  /// One that has a transport number, which is 0 yet.
  RtpPacket(const Header& header, std::string_view payload);

  /// Whether it has the header and the padding that it claims to have. All but this method rely on it.
  bool isWhole() const;

  const std::string& bytes() const { return bytes_; }
  std::string_view payload() const { return std::string_view(bytes_).substr(payloadStart()); }

  /// Of the payload. Nobody tells this server what the types mean, but all clients number them alike.
  int type() const { return bytes_[1] & 0x7f; }
  bool isSound() const;

  uint32_t ssrc() const { return readNumber(field(8, 4)); }
  void setSsrc(uint32_t ssrc) { write(8, ssrc, 4); }

  uint16_t number() const { return readNumber(field(2, 2)); }
  void setNumber(uint16_t number) { write(2, number, 2); }

  /// In ticks of the codec's clock.
  uint32_t time() const { return readNumber(field(4, 4)); }
  void setTime(uint32_t time) { write(4, time, 4); }

  /// VP8 numbers its pictures, with 15 bits. 0, and no change, for other codecs.
  uint16_t picture() const;
  void setPicture(uint16_t number);

  /// Whether a key frame of VP8 or H.264 begins here.
  bool beginsKeyFrame() const;
  bool endsPicture() const { return bytes_[1] & 0x80; }
  /// Whether it holds nothing: clients try out what their link carries, also with a stream that does not flow.
  bool isPadding() const;

  /// Counts all that its sender sends, whatever the stream. Not every packet has one.
  std::optional<uint16_t> transportNumber() const;
  /// It takes the place of all other extensions where there was none.
  void setTransportNumber(uint16_t number);

  /// The packet as parity covers it: without what everybody on the way writes anew.
  std::vector<uint8_t> lasting() const;

 private:
  static constexpr size_t kHeaderSize = 12;

  bool hasExtensions() const { return bytes_[0] & 0x10; }
  std::string_view field(size_t position, size_t length) const {
    return std::string_view(bytes_).substr(position, length);
  }
  void write(size_t position, uint32_t number, int length) {
    bytes_.replace(position, length, numberBytes(number, length));
  }
  /// Where the extensions begin, with their kind and length, and what follows them.
  size_t extensions() const { return kHeaderSize + 4 * (bytes_[0] & 0x0f); }
  size_t payloadStart() const;
  /// Calls `visit` with the id, the position and the length of each.
  template <typename Visitor>
  void visitExtensions(const Visitor& visit) const;
  /// Where these numbers are; 0 without one.
  size_t findPicture() const;
  size_t findTransportNumber() const;

  std::string bytes_;
};

/// What has gone one way of some stream.
class RtpTraffic {
 public:
  static constexpr int kRepeats = 63;  ///< Their payload type.

  uint64_t packets = 0;
  uint64_t bytes = 0;
  uint64_t repeatedBytes = 0;  ///< Of packets that were sent before.
  uint64_t repeats = 0;        ///< Packets of sound that hold earlier ones.

  void add(const RtpPacket& packet) {
    const uint16_t number = packet.number();
    ++packets;
    bytes += packet.bytes().size();
    if (packet.type() == kRepeats) ++repeats;
    if (known_[number]) repeatedBytes += packet.bytes().size();
    known_.set(number);
    known_.reset(number ^ 0x8000);  // Numbers begin again, and the next time this is another packet.
  }

 private:
  std::bitset<0x10000> known_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_RTP_H_
