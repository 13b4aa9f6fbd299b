#ifndef TESTS_SERVICE_MEDIA_RTP_H_
#define TESTS_SERVICE_MEDIA_RTP_H_

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "tests/service/net/numbers.h"

namespace wyltest {

/// A packet of RTP (RFC 3550) that SRTP has let through: its header is whole.
class RtpPacket {
 public:
  explicit RtpPacket(std::string bytes) : bytes_(std::move(bytes)) {}

  const std::string& bytes() const { return bytes_; }
  uint32_t ssrc() const { return readNumber(field(8, 4)); }

  uint16_t number() const { return readNumber(field(2, 2)); }
  void setNumber(uint16_t number) { write(2, number); }

  /// Counts all that its sender sends, whatever the stream. Not every packet has one.
  std::optional<uint16_t> transportNumber() const;
  /// Without effect on a packet that has none.
  void setTransportNumber(uint16_t number);

 private:
  std::string_view field(size_t position, size_t length) const {
    return std::string_view(bytes_).substr(position, length);
  }
  void write(size_t position, uint16_t number) { bytes_.replace(position, 2, numberBytes(number, 2)); }
  /// Where the transport number is; 0 without one.
  size_t findTransportNumber() const;

  std::string bytes_;
};

/// What has gone one way of some stream.
struct RtpTraffic {
  uint64_t packets = 0;
  uint64_t bytes = 0;  ///< Without what encryption adds.

  void add(const RtpPacket& packet) {
    ++packets;
    bytes += packet.bytes().size();
  }
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_MEDIA_RTP_H_
