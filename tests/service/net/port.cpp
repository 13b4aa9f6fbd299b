#include "tests/service/net/port.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <cerrno>
#include <string>
#include <system_error>

namespace wyltest {
namespace {

Descriptor boundSocket(int port) {
  Descriptor bound(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  const int on = 1;
  setsockopt(bound.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof(on));
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (bind(bound.get(), reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) {
    throw std::system_error(errno, std::generic_category(), "port " + std::to_string(port));
  }
  return bound;
}

int portOf(const Descriptor& socket) {
  sockaddr_in address = {};
  socklen_t length = sizeof(address);
  getsockname(socket.get(), reinterpret_cast<sockaddr*>(&address), &length);
  return ntohs(address.sin_port);
}

}  // namespace

Port::Port(int number) : reserved_(boundSocket(number)), number_(portOf(reserved_)) {}

void Port::open() {
  listening_ = boundSocket(number_);
  if (listen(listening_.get(), SOMAXCONN) != 0) {
    throw std::system_error(errno, std::generic_category(), "port " + std::to_string(number_));
  }
}

Descriptor Port::accept() const {
  Descriptor accepted(accept4(listening_.get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
  const int on = 1;
  if (accepted.isOpen()) setsockopt(accepted.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof(on));
  return accepted;
}

}  // namespace wyltest
