#ifndef TESTS_SERVICE_NET_PORT_H_
#define TESTS_SERVICE_NET_PORT_H_

#include <netinet/in.h>

#include <string>
#include <string_view>

#include "tests/service/net/descriptor.h"

namespace wyltest {

/// A TCP port of 127.0.0.1. While it is closed, connections are refused and nobody else can take it.
class Port {
 public:
  /// 0 stands for a free port. Throws when the port is taken.
  explicit Port(int number);

  int number() const { return number_; }
  void open();
  void close() { listening_.close(); }

  /// To watch while the port is open.
  const Descriptor& socket() const { return listening_; }
  /// The next connection; not open when there is none.
  Descriptor accept() const;

 private:
  Descriptor reserved_;  // Bound, and never listening.
  Descriptor listening_;
  int number_;
};

/// A UDP port of 127.0.0.1.
class UdpPort {
 public:
  /// As for `Port`.
  explicit UdpPort(int number);

  int number() const { return number_; }
  const Descriptor& socket() const { return socket_; }

  /// The next packet; false when there is none.
  bool receive(std::string* packet, sockaddr_in* from) const;
  void send(std::string_view packet, const sockaddr_in& to) const;

 private:
  const Descriptor socket_;
  const int number_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_PORT_H_
