#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string>
#include <string_view>
#include <vector>

#include "wyl/wylbase/signalchannal/dataencoding.h"
#include "wyl/wylbase/signalchannal/streamframes.h"

namespace {

void require(bool holds) {
  if (!holds) std::abort();
}

std::vector<std::string> read(std::string_view stream, size_t pieceSize) {
  rtcbase::FrameReader reader;
  std::vector<std::string> bodies;
  while (!stream.empty()) {
    const auto room = reader.room();
    const size_t count = std::min({pieceSize, room.size(), stream.size()});
    std::copy_n(stream.begin(), count, room.begin());
    reader.received(count);
    stream.remove_prefix(count);
    while (const auto body = reader.next()) bodies.emplace_back(*body);
  }
  return bodies;
}

}  // namespace

/// The first byte chooses how the stream is cut into pieces, which must make no difference. What can be deciphered must
/// give the same frame again.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static auto encoding = rtcbase::DataEncoding::withKey("0123456789abcdef");
  if (size == 0) return 0;
  const std::string_view stream(reinterpret_cast<const char*>(data + 1), size - 1);
  const std::vector<std::string> bodies = read(stream, stream.size());
  require(read(stream, 1 + data[0]) == bodies);
  for (const std::string& body : bodies) {
    const auto pdu = encoding->DecodeFrame(body);
    require(!pdu || encoding->EncodeFrame(std::string(*pdu)) == body);
  }
  return 0;
}
