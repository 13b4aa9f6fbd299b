#include "wyl/httpmodule/idleconnections.h"

#include <utility>

#include "rtc_base/thread.h"

namespace rtcbase {
namespace {

constexpr webrtc::TimeDelta kLongestWait = webrtc::TimeDelta::Seconds(30);

/// A server that speaks unasked is not to be trusted with the next request. What TLS says to itself does not count.
bool isSilent(rtc::Socket& socket) {
  char byte;
  return socket.Recv(&byte, 1, nullptr) < 0 && socket.IsBlocking();
}

}  // namespace

void IdleConnections::keep(const std::string& server, std::unique_ptr<rtc::Socket> socket) {
  if (!isSilent(*socket)) return;
  socket->SignalReadEvent.connect(this, &IdleConnections::onReadable);
  socket->SignalCloseEvent.connect(this, &IdleConnections::onClosed);
  const int number = ++lastNumber_;
  idle_[server] = {number, std::move(socket)};
  tasks_.postDelayed(number, rtc::Thread::Current(), kLongestWait, [this, number] { close(number); });
}

std::unique_ptr<rtc::Socket> IdleConnections::take(const std::string& server) {
  const auto entry = idle_.extract(server);
  if (!entry) return nullptr;
  auto [number, socket] = std::move(entry.mapped());
  tasks_.cancel(number);
  socket->SignalReadEvent.disconnect(this);
  socket->SignalCloseEvent.disconnect(this);
  return isSilent(*socket) ? std::move(socket) : nullptr;
}

void IdleConnections::onReadable(rtc::Socket* socket) {
  if (!isSilent(*socket)) onClosed(socket, 0);
}

void IdleConnections::onClosed(rtc::Socket* socket, int /*error*/) {
  for (const auto& [server, idle] : idle_) {
    if (idle.socket.get() != socket) continue;
    tasks_.post(rtc::Thread::Current(), [this, number = idle.number] { close(number); });  // It is still calling.
  }
}

void IdleConnections::close(int number) {
  std::erase_if(idle_, [number](const auto& entry) { return entry.second.number == number; });
}

}  // namespace rtcbase
