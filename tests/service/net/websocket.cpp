/*
 * Cuts client frames out of a byte stream, builds unmasked server frames and computes the
 * handshake's accept value. A reader drops as many bytes as readWebSocketFrame() returns, and
 * calls it again with more input after a 0.
 */
#include "tests/service/net/websocket.h"

#include <cstdint>

#include "tests/service/digest.h"
#include "tests/service/net/numbers.h"

namespace wyltest {
namespace {

constexpr int kLastFrame = 0x80;
constexpr int kMasked = 0x80;
// Lengths up to 125 stand in the second byte; these two say that 2 or 8 bytes with the length follow.
constexpr int kLength16 = 126;
constexpr int kLength64 = 127;

}  // namespace

std::string webSocketAccept(const std::string& key) {
  return base64(sha1(key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11"));
}

size_t readWebSocketFrame(std::string_view bytes, WebSocketFrame* frame) {
  if (bytes.size() < 2) return 0;
  const int first = static_cast<unsigned char>(bytes[0]);
  const int second = static_cast<unsigned char>(bytes[1]);
  const int shortLength = second & ~kMasked;
  const size_t lengthSize = shortLength == kLength16 ? 2 : shortLength == kLength64 ? 8 : 0;
  const size_t maskSize = second & kMasked ? 4 : 0;
  const size_t headSize = 2 + lengthSize + maskSize;
  if (bytes.size() < headSize) return 0;

  const uint64_t length = lengthSize ? readNumber(bytes.substr(2, lengthSize)) : shortLength;
  // Subtracted rather than added to `length`, which can be near 2^64 and would make a sum wrap;
  // the check above keeps the difference from going below zero.
  if (bytes.size() - headSize < length) return 0;

  frame->kind = static_cast<WebSocketFrame::Kind>(first & 0x0f);
  frame->last = first & kLastFrame;
  frame->payload = bytes.substr(headSize, length);
  const std::string_view mask = bytes.substr(2 + lengthSize, maskSize);
  // The 4 mask bytes repeat, so byte 5 of the payload takes mask[1]. Without the mask bit `mask`
  // is empty and the payload stays as it came.
  for (size_t i = 0; i < length && !mask.empty(); ++i) frame->payload[i] ^= mask[i % mask.size()];
  return headSize + length;
}

std::string webSocketFrame(WebSocketFrame::Kind kind, std::string_view payload) {
  std::string frame(1, static_cast<char>(kLastFrame | kind));
  // 100 bytes need no extra length, 200 give 126 and 2 bytes, 70000 give 127 and 8.
  if (payload.size() < kLength16) {
    frame += static_cast<char>(payload.size());
  } else if (payload.size() <= UINT16_MAX) {
    frame += static_cast<char>(kLength16) + numberBytes(payload.size(), 2);
  } else {
    frame += static_cast<char>(kLength64) + numberBytes(payload.size(), 8);
  }
  frame += payload;
  return frame;
}

}  // namespace wyltest
