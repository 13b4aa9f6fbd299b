/*
 * Hands each complete request to the handler and sends JSON replies, with `lastRequest_` carrying
 * the end of the connection from one to the other.
 */
#include "tests/service/net/httpconnection.h"

namespace wyltest {

void HttpConnection::reply(int status, const std::string& body) {
  send(httpReply(status,
                 "Content-Type: application/json\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
                     (lastRequest_ ? "Connection: close\r\n" : ""),
                 body));
  if (lastRequest_) closeWhenSent();
}

size_t HttpConnection::onBytes(std::string_view bytes) {
  HttpRequest request;
  const size_t used = readHttpRequest(bytes, &request);
  if (used == 0) return 0;
  request.secure = secure_;
  // Set before the handler runs, as that may reply at once. Bytes that are no HTTP end the
  // connection too.
  lastRequest_ = request.last || request.method.empty();
  if (request.method.empty()) {
    reply(400, "");
  } else {
    onRequest_(std::static_pointer_cast<HttpConnection>(shared_from_this()), request);
  }
  return used;
}

}  // namespace wyltest
