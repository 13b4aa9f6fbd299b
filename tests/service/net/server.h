#ifndef TESTS_SERVICE_NET_SERVER_H_
#define TESTS_SERVICE_NET_SERVER_H_

#include <chrono>
#include <functional>
#include <list>
#include <memory>
#include <set>
#include <string>

#include "tests/service/net/connection.h"
#include "tests/service/net/eventloop.h"
#include "tests/service/net/port.h"

namespace wyltest {

/// One side of the service: its ports, the connections to them, and what a test can do to both.
class Server {
 public:
  /// A silent server takes connections and reads, but nothing leaves it before it speaks again.
  void staySilent(bool silent);

  /// A server that hangs takes connections and reads nothing, so that its clients can send no more at some point.
  void hang(bool hanging);

  /// The connections that there are lead nowhere any more, and nobody is told.
  void loseConnections();

  /// Closes every connection. `next...` goes on with what arrives from now on.
  void cutConnections();

  /// Cuts the connections and closes the ports: whoever connects is refused.
  void disappear();
  /// Opens the same ports again. The server remembers its clients.
  void comeBack();
  void restart();

 protected:
  using MakeConnection = std::function<std::shared_ptr<Connection>()>;
  using Tell = std::function<void(const std::string& event)>;

  /// `latency` as `Connection::start` takes it.
  Server(EventLoop& loop, std::chrono::milliseconds latency, Tell tell)
      : loop_(loop), latency_(latency), tell_(std::move(tell)) {}
  virtual ~Server() = default;

  /// For constructors. Serves a port, 0 for a free one, and returns its number. With `tls` it speaks nothing else.
  int serve(int port, SSL_CTX* tls, MakeConnection makeConnection);

  /// The connections were cut.
  virtual void onCut() = 0;

  bool isSilent() const { return silent_; }
  bool isHere() const { return entrances_.front().port.socket().isOpen(); }

  void tell(const std::string& event) const {
    if (tell_) tell_(event);
  }

  EventLoop& loop_;

 private:
  struct Entrance {
    Port port;
    SSL_CTX* tls;
    MakeConnection makeConnection;
  };
  void open(Entrance& entrance);
  void accept(Entrance& entrance);

  const std::chrono::milliseconds latency_;
  const Tell tell_;

  // What follows belongs to the loop's thread.
  std::list<Entrance> entrances_;
  std::set<std::shared_ptr<Connection>> connections_;
  bool silent_ = false;
  bool hanging_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_SERVER_H_
