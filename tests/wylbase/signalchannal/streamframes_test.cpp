#include "wyl/wylbase/signalchannal/streamframes.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

namespace rtcbase {
namespace {

/// What the reader makes of a stream that arrives in pieces of at most `piece` bytes.
std::vector<std::string> read(std::string_view stream, size_t piece) {
  FrameReader reader;
  std::vector<std::string> bodies;
  while (!stream.empty()) {
    const auto room = reader.room();
    const size_t count = std::min({piece, room.size(), stream.size()});
    std::copy_n(stream.begin(), count, room.begin());
    reader.received(count);
    stream.remove_prefix(count);
    while (const auto body = reader.next()) bodies.emplace_back(*body);
  }
  return bodies;
}

TEST(StreamFramesTest, AFrameBeginsWithItsLength) {
  std::string stream;
  appendFrame(std::string(0x102, 'x'), &stream);
  appendFrame("", &stream);
  EXPECT_EQ(stream, "\x01\x02" + std::string(0x102, 'x') + std::string(2, '\0'));
}

TEST(StreamFramesTest, FramesAreReadAsTheyWereWrittenHoweverTheyArrive) {
  const std::vector<std::string> bodies = {
      "first", "", std::string(kMaxFrameBody, 'x'), "x", std::string(300, 'y'), std::string(kMaxFrameBody, 'z'),
      "last"};
  std::string stream;
  for (const std::string& body : bodies) appendFrame(body, &stream);

  for (const size_t piece : {1, 2, 3, 7, 1460, 65536, 1000000}) EXPECT_EQ(read(stream, piece), bodies) << piece;
  EXPECT_EQ(read(stream.substr(0, stream.size() - 1), 7).size(), bodies.size() - 1) << "the last one is incomplete";
}

}  // namespace
}  // namespace rtcbase
