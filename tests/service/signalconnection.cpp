#include "tests/service/signalconnection.h"

#include <stdexcept>

#include "tests/service/net/http.h"
#include "tests/service/net/websocket.h"

namespace wyltest {

void SignalConnection::sendPdu(const room_pdu::Packet& pdu) {
  const std::string plain = pdu.SerializePartialAsString();
  sendFrame(enciphered_ ? cipher_->encipher(plain) : plain);
}

void SignalConnection::onFrame(std::string_view frame) {
  if (!begun_ && !readFirstHeader(&frame)) return;
  begun_ = true;

  const auto plain = enciphered_ ? cipher_->decipher(frame) : std::string(frame);
  room_pdu::Packet pdu;
  if (!plain || !pdu.ParsePartialFromString(*plain)) return fail("a frame holds no PDU");
  owner_.onPdu(*this, pdu);
}

void SignalConnection::fail(const std::string& fault) {
  fault_ = fault;
  close();
}

bool SignalConnection::readFirstHeader(std::string_view* frame) {
  using namespace std::string_view_literals;
  constexpr auto kPlain = "Xjorvwyl\2\1"sv;
  constexpr auto kEnciphered = "Xjorvwyl\4\1"sv;

  enciphered_ = frame->starts_with(kEnciphered);
  if (!enciphered_ && !frame->starts_with(kPlain)) {
    fail("the first frame has no header");
    return false;
  }
  if (enciphered_ && !cipher_) {
    fail("the connection is enciphered, and the service has no key");
    return false;
  }
  frame->remove_prefix(kPlain.size());
  return true;
}

void TcpSignalConnection::sendFrame(std::string_view frame) {
  if (frame.size() > UINT16_MAX) throw std::length_error("a frame over TCP holds 65535 bytes at most");
  const char length[] = {static_cast<char>(frame.size() >> 8), static_cast<char>(frame.size())};
  send(std::string(length, 2).append(frame));
}

size_t TcpSignalConnection::onBytes(std::string_view bytes) {
  if (bytes.size() < 2) return 0;
  const size_t length = static_cast<unsigned char>(bytes[0]) << 8 | static_cast<unsigned char>(bytes[1]);
  if (bytes.size() < 2 + length) return 0;
  onFrame(bytes.substr(2, length));
  return 2 + length;
}

void WebSocketSignalConnection::sendFrame(std::string_view frame) {
  send(webSocketFrame(WebSocketFrame::kBinary, frame));
}

size_t WebSocketSignalConnection::onBytes(std::string_view bytes) {
  if (!open_) return shakeHands(bytes);

  WebSocketFrame frame;
  const size_t used = readWebSocketFrame(bytes, &frame);
  if (used == 0) return 0;
  switch (frame.kind) {
    case WebSocketFrame::kBinary:
    case WebSocketFrame::kContinuation:
      message_ += frame.payload;
      if (frame.last) onFrame(std::exchange(message_, {}));
      break;
    case WebSocketFrame::kPing:
      send(webSocketFrame(WebSocketFrame::kPong, frame.payload));
      break;
    case WebSocketFrame::kPong:
      break;
    case WebSocketFrame::kClose:
      send(webSocketFrame(WebSocketFrame::kClose, frame.payload));
      closeWhenSent();
      break;
    default:
      fail("a WebSocket message is not binary");
  }
  return used;
}

size_t WebSocketSignalConnection::shakeHands(std::string_view bytes) {
  HttpRequest request;
  const size_t used = readHttpRequest(bytes, &request);
  if (used == 0) return 0;

  if (request.headers["sec-websocket-protocol"] != "websocket_sdk" || request.path != "/signal") {
    send(httpReply(404, "Content-Length: 0\r\n", ""));
    closeWhenSent();
    return used;
  }
  std::string headers = "Upgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Protocol: websocket_sdk\r\n";
  headers += "Sec-WebSocket-Accept: " + webSocketAccept(request.headers["sec-websocket-key"]) + "\r\n";
  send(httpReply(101, headers, ""));
  open_ = true;
  return used;
}

}  // namespace wyltest
