#include "tests/service/net/connection.h"

#include <sys/socket.h>

#include <array>
#include <cerrno>

namespace wyltest {
namespace {

constexpr size_t kLongestMessage = 64 << 20;

}  // namespace

void Connection::start(EventLoop& loop, Descriptor socket, SSL_CTX* tls, std::function<void()> closed) {
  loop_ = &loop;
  socket_ = std::move(socket);
  if (tls) tls_ = std::make_unique<Tls>(tls);
  closed_ = std::move(closed);
  loop.watch(socket_, [self = shared_from_this()] { self->onReady(); });
}

void Connection::send(std::string_view bytes) {
  if (tls_) {
    tls_->send(bytes);
  } else {
    unsent_ += bytes;
  }
  write();
}

void Connection::close() {
  if (!socket_.isOpen()) return;
  loop_->unwatch(socket_);
  socket_.close();
  onClosed();
  closed_();
}

void Connection::closeWhenSent() {
  ending_ = true;
  write();
}

void Connection::hold(bool held) {
  held_ = held;
  write();
}

void Connection::onReady() {
  while (read()) {
  }
  write();
}

bool Connection::read() {
  std::array<char, 65536> buffer;
  const ssize_t count = recv(socket_.get(), buffer.data(), buffer.size(), 0);
  if (count < 0 && errno == EAGAIN) return false;
  if (count <= 0 || !take({buffer.data(), static_cast<size_t>(count)})) close();
  return socket_.isOpen();
}

bool Connection::take(std::string_view received) {
  if (!tls_) {
    unused_ += received;
  } else if (!tls_->receive(received, &unused_)) {
    write();  // The other end is told why.
    return false;
  }

  size_t start = 0;
  while (socket_.isOpen() && start < unused_.size()) {
    const size_t used = onBytes(std::string_view(unused_).substr(start));
    if (used == 0) break;
    start += used;
  }
  unused_.erase(0, start);
  return unused_.size() < kLongestMessage;
}

void Connection::write() {
  if (tls_) unsent_ += tls_->takeOutgoing();
  if (held_ || !socket_.isOpen()) return;
  while (!unsent_.empty()) {
    const ssize_t count = ::send(socket_.get(), unsent_.data(), unsent_.size(), MSG_NOSIGNAL);
    if (count <= 0) return;  // The loop calls again when there is room, or the next read finds the connection closed.
    unsent_.erase(0, count);
  }
  if (ending_) close();
}

}  // namespace wyltest
