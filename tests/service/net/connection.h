#ifndef TESTS_SERVICE_NET_CONNECTION_H_
#define TESTS_SERVICE_NET_CONNECTION_H_

#include <netinet/in.h>
#include <openssl/ssl.h>

#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "tests/service/net/eventloop.h"
#include "tests/service/net/tls.h"
#include "tests/support/lostway.h"

namespace wyltest {

/// An accepted connection, plain or over TLS. A protocol derives from it. It belongs to the loop's thread.
class Connection : public std::enable_shared_from_this<Connection> {
 public:
  virtual ~Connection() = default;

  /// Everything takes `latency` to come here, and again to get back. `closed` is called once, when either end has
  /// closed the connection.
  void start(EventLoop& loop, Descriptor socket, SSL_CTX* tls, std::chrono::milliseconds latency,
             std::function<void()> closed);

  void send(std::string_view bytes);
  void close();
  /// Closes when everything sent has left.
  void closeWhenSent();

  /// While held, nothing leaves.
  void hold(bool held);
  /// While ignored, nothing is read.
  void ignore(bool ignored);
  /// Reads what has come already, whoever's turn it is and however far it has to go. Clients that were told that it has
  /// arrived do not say it again.
  void readRest();
  /// Nothing more is read for so long.
  void pause(std::chrono::milliseconds time);
  /// Nothing that the client sends from now on arrives.
  void lose() { loseWayTo(socket_.get()); }

 protected:
  /// Uses what it can of the bytes not used so far and returns how many those were; 0 waits for more.
  virtual size_t onBytes(std::string_view bytes) = 0;
  virtual void onClosed() {}

  sockaddr_in clientAddress() const;

 private:
  void watch();
  void onReady();
  /// False when nothing is left to read, for now or for good.
  bool read();
  void takeNext();
  /// False when the client broke the protocol that carries the others.
  bool take(std::string_view received);
  void leave(std::string bytes);
  /// Once for all that is sent meanwhile: what one user says in a full room is hundreds of PDUs.
  void writeSoon();
  void write();
  void after(std::chrono::milliseconds delay, const EventLoop::Task& step);

  EventLoop* loop_ = nullptr;
  Descriptor socket_;
  std::unique_ptr<Tls> tls_;
  std::chrono::milliseconds latency_{0};
  std::function<void()> closed_;
  std::deque<std::string> onItsWay_;  // Has arrived for the system, but not for the service.
  std::string unused_;
  std::string unsent_;
  bool readsLater_ = false;
  bool writesSoon_ = false;
  bool held_ = false;
  bool ignored_ = false;
  bool ending_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_CONNECTION_H_
