/*
 * Opens TCP and UDP ports on the loopback address, with sockets that do not block. A `Port` has
 * two sockets with one number: `reserved_` is bound for as long as the port exists, while
 * `listening_` comes with `open` and goes with `close`. Failing to bind or to listen throws an
 * error that names the port.
 */
#include "tests/service/net/port.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <string>
#include <system_error>

namespace wyltest {
namespace {

Descriptor boundSocket(int port, int kind = SOCK_STREAM) {
  Descriptor bound(socket(AF_INET, kind | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  const int on = 1;
  // Both sockets of a `Port` need this: Linux then lets them share a number while neither listens.
  // For UDP it would let two sockets take the same port.
  if (kind == SOCK_STREAM) setsockopt(bound.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (bind(bound.get(), reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) {
    throw std::system_error(errno, std::generic_category(), "port " + std::to_string(port));
  }
  return bound;
}

// Asks the system, which picks the number itself when 0 was bound.
int portOf(const Descriptor& socket) {
  sockaddr_in address = {};
  socklen_t length = sizeof(address);
  getsockname(socket.get(), reinterpret_cast<sockaddr*>(&address), &length);
  return ntohs(address.sin_port);
}

}  // namespace

// Relies on `reserved_` being declared before `number_`, which is read from it.
Port::Port(int number) : reserved_(boundSocket(number)), number_(portOf(reserved_)) {}

void Port::open() {
  listening_ = boundSocket(number_);
  if (listen(listening_.get(), SOMAXCONN) != 0) {
    throw std::system_error(errno, std::generic_category(), "port " + std::to_string(number_));
  }
}

Descriptor Port::accept() const {
  // The flags are given again, as Linux does not pass them on from the listening socket.
  Descriptor accepted(accept4(listening_.get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
  const int on = 1;
  // Small writes leave at once instead of waiting for earlier ones to be acknowledged.
  if (accepted.isOpen()) setsockopt(accepted.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
  return accepted;
}

UdpPort::UdpPort(int number) : socket_(boundSocket(number, SOCK_DGRAM)), number_(portOf(socket_)) {
  const int size = 4 << 20;  // Ten key frames may come at once. The system gives what it allows.
  setsockopt(socket_.get(), SOL_SOCKET, SO_RCVBUF, &size, sizeof(size));
  setsockopt(socket_.get(), SOL_SOCKET, SO_SNDBUF, &size, sizeof(size));
}

bool UdpPort::receive(std::string* packet, sockaddr_in* from) const {
  std::array<char, 2048> buffer;
  socklen_t length = sizeof(*from);
  const ssize_t count =
      recvfrom(socket_.get(), buffer.data(), buffer.size(), 0, reinterpret_cast<sockaddr*>(from), &length);
  // The count is -1 when nothing waits, which leaves the packet empty. An empty packet that did
  // arrive still returns true.
  packet->assign(buffer.data(), std::max<ssize_t>(count, 0));
  return count >= 0;
}

void UdpPort::send(std::string_view packet, const sockaddr_in& to) const {
  sendto(socket_.get(), packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof(to));
}

}  // namespace wyltest
