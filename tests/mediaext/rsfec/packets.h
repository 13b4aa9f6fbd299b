#ifndef TESTS_MEDIAEXT_RSFEC_PACKETS_H_
#define TESTS_MEDIAEXT_RSFEC_PACKETS_H_

#include <cstdint>
#include <vector>

namespace wyltest {

/// A packet of RTP whose content depends on its number.
inline std::vector<uint8_t> mediaPacket(uint16_t number, size_t length = 100, bool endsPicture = false) {
  std::vector<uint8_t> packet(length);
  for (size_t i = 0; i < length; ++i) packet[i] = number * 31 + i * 7;
  packet[0] = 0x80;
  packet[1] = endsPicture ? 0x80 | 96 : 96;
  packet[2] = number >> 8;
  packet[3] = number;
  return packet;
}

}  // namespace wyltest

#endif  // TESTS_MEDIAEXT_RSFEC_PACKETS_H_
