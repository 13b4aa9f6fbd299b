#ifndef TESTS_SERVICE_NET_WEBSOCKET_H_
#define TESTS_SERVICE_NET_WEBSOCKET_H_

#include <cstddef>
#include <string>
#include <string_view>

namespace wyltest {

/// What the server answers to the "Sec-WebSocket-Key" of a client.
std::string webSocketAccept(const std::string& key);

struct WebSocketFrame {
  enum Kind { kContinuation = 0, kText = 1, kBinary = 2, kClose = 8, kPing = 9, kPong = 10 };

  Kind kind = kBinary;
  bool last = true;  ///< Of its message.
  std::string payload;
};

/// Reads the frame of a client at the start of `bytes` and returns its length, or 0 while it is incomplete.
size_t readWebSocketFrame(std::string_view bytes, WebSocketFrame* frame);

/// The bytes of a server's frame.
std::string webSocketFrame(WebSocketFrame::Kind kind, std::string_view payload);

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_WEBSOCKET_H_
