#include "tests/service/net/connection.h"

#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <utility>

namespace wyltest {
namespace {

constexpr size_t kLongestMessage = 64 << 20;

/// Whoever sends without an end must not keep the others waiting: after so many reads it is their turn.
constexpr int kReadsInTurn = 4;

}  // namespace

void Connection::start(EventLoop& loop, Descriptor socket, SSL_CTX* tls, std::chrono::milliseconds latency,
                       std::function<void()> closed) {
  loop_ = &loop;
  socket_ = std::move(socket);
  if (tls) tls_ = std::make_unique<Tls>(tls);
  latency_ = latency;
  closed_ = std::move(closed);
  after(2 * latency, [this] { watch(); });  // Connecting takes a round trip, too, which the system has not waited for.
}

void Connection::send(std::string_view bytes) {
  if (!tls_) return leave(std::string(bytes));
  tls_->send(bytes);
  leave(tls_->takeOutgoing());
}

void Connection::close() {
  if (!socket_.isOpen()) return;
  loop_->unwatch(socket_);
  socket_.close();
  onClosed();
  closed_();
}

void Connection::closeWhenSent() {
  after(latency_, [this] {
    ending_ = true;
    write();
  });
}

void Connection::hold(bool held) {
  held_ = held;
  write();
}

void Connection::ignore(bool ignored) {
  ignored_ = ignored;
  if (socket_.isOpen()) onReady();
}

void Connection::readRest() {
  constexpr int kMostReads = 1000;  // The system keeps less.
  for (int reads = 0; reads < kMostReads && !ignored_ && read(); ++reads) {
  }
  while (!onItsWay_.empty()) takeNext();
}

void Connection::pause(std::chrono::milliseconds time) {
  if (std::exchange(readsLater_, true)) return;
  loop_->after(time, [self = shared_from_this()] {
    self->readsLater_ = false;
    if (self->socket_.isOpen()) self->onReady();
  });
}

sockaddr_in Connection::clientAddress() const {
  sockaddr_in address = {};
  socklen_t length = sizeof(address);
  getpeername(socket_.get(), reinterpret_cast<sockaddr*>(&address), &length);
  return address;
}

void Connection::watch() {
  if (socket_.isOpen()) loop_->watch(socket_, [self = shared_from_this()] { self->onReady(); });
}

void Connection::onReady() {
  int reads = 0;
  while (!ignored_ && !readsLater_ && read()) {
    if (++reads == kReadsInTurn) pause(std::chrono::milliseconds(0));
  }
  write();
}

bool Connection::read() {
  std::array<char, 16384> buffer;
  const ssize_t count = recv(socket_.get(), buffer.data(), buffer.size(), 0);
  if (count < 0 && errno == EAGAIN) return false;
  onItsWay_.emplace_back(buffer.data(), std::max<ssize_t>(count, 0));
  after(latency_, [this] { takeNext(); });
  return count > 0 && socket_.isOpen();
}

void Connection::takeNext() {
  if (onItsWay_.empty()) return;  // `readRest` did not wait for it.
  const std::string received = std::move(onItsWay_.front());
  onItsWay_.pop_front();
  if (received.empty() || !take(received)) close();
}

bool Connection::take(std::string_view received) {
  if (tls_) {
    const bool isSound = tls_->receive(received, &unused_);
    leave(tls_->takeOutgoing());
    if (!isSound) {
      write();  // Says why, before the connection closes.
      return false;
    }
  } else {
    unused_ += received;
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

void Connection::leave(std::string bytes) {
  after(latency_, [this, bytes = std::move(bytes)] {
    unsent_ += bytes;
    writeSoon();
  });
}

void Connection::writeSoon() {
  if (std::exchange(writesSoon_, true)) return;
  loop_->after(std::chrono::milliseconds(0), [self = shared_from_this()] {
    self->writesSoon_ = false;
    self->write();
  });
}

void Connection::write() {
  if (held_ || !socket_.isOpen()) return;
  while (!unsent_.empty()) {
    const ssize_t count = ::send(socket_.get(), unsent_.data(), unsent_.size(), MSG_NOSIGNAL);
    if (count <= 0) return;  // The loop calls again when there is room, or the next read finds the connection closed.
    unsent_.erase(0, count);
  }
  if (ending_) close();
}

void Connection::after(std::chrono::milliseconds delay, const EventLoop::Task& step) {
  if (delay.count() == 0) return step();
  loop_->after(delay, [self = shared_from_this(), step] { step(); });
}

}  // namespace wyltest
