#ifndef TESTS_SERVICE_NET_NUMBERS_H_
#define TESTS_SERVICE_NET_NUMBERS_H_

#include <cstdint>
#include <string>
#include <string_view>

namespace wyltest {

/// The number that these bytes stand for in network order; at most eight of them.
inline uint64_t readNumber(std::string_view bytes) {
  uint64_t number = 0;
  for (const unsigned char byte : bytes) number = number << 8 | byte;
  return number;
}

/// The lowest `count` bytes of the number, in network order.
inline std::string numberBytes(uint64_t number, int count) {
  std::string bytes;
  while (count-- > 0) bytes += static_cast<char>(number >> 8 * count);
  return bytes;
}

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_NUMBERS_H_
