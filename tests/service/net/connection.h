#ifndef TESTS_SERVICE_NET_CONNECTION_H_
#define TESTS_SERVICE_NET_CONNECTION_H_

#include <openssl/ssl.h>

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "tests/service/net/eventloop.h"
#include "tests/service/net/tls.h"

namespace wyltest {

/// An accepted connection, plain or over TLS. A protocol derives from it. It belongs to the loop's thread.
class Connection : public std::enable_shared_from_this<Connection> {
 public:
  virtual ~Connection() = default;

  /// `closed` is called once, when either end has closed the connection.
  void start(EventLoop& loop, Descriptor socket, SSL_CTX* tls, std::function<void()> closed);

  void send(std::string_view bytes);
  void close();
  /// Closes when everything sent has left.
  void closeWhenSent();

  /// While held, nothing leaves.
  void hold(bool held);

 protected:
  /// Uses what it can of the bytes not used so far and returns how many those were; 0 waits for more.
  virtual size_t onBytes(std::string_view bytes) = 0;
  virtual void onClosed() {}

 private:
  void onReady();
  /// False when nothing is left to read, for now or for good.
  bool read();
  bool take(std::string_view received);
  void write();

  EventLoop* loop_ = nullptr;
  Descriptor socket_;
  std::unique_ptr<Tls> tls_;
  std::function<void()> closed_;
  std::string unused_;
  std::string unsent_;
  bool held_ = false;
  bool ending_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_CONNECTION_H_
