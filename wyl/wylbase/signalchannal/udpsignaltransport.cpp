#include "wyl/wylbase/signalchannal/udpsignaltransport.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "rtc_base/socket_server.h"
#include "rtc_base/thread.h"
#include "rtc_base/time_utils.h"
#include "wyl/log/log.h"

namespace rtcbase {
namespace {

// As the service has them.
constexpr uint32_t kConversation = 0x123456;
constexpr int kWindow = 128;
constexpr int kInterval = 10;

constexpr size_t kLongestDatagram = 65536;
constexpr int kWork = 1;  // Timer.

uint32_t now() { return static_cast<uint32_t>(rtc::TimeMillis()); }

}  // namespace

UDPSignalTransport::UDPSignalTransport(Owner& owner)
    : owner_(&owner), kcp_(ikcp_create(kConversation, this)), datagram_(kLongestDatagram) {
  ikcp_setoutput(kcp_.get(), &UDPSignalTransport::sendDatagram);
  ikcp_wndsize(kcp_.get(), kWindow, kWindow);
  ikcp_nodelay(kcp_.get(), /*nodelay=*/0, kInterval, /*resend=*/0, /*nc=*/0);
}

void UDPSignalTransport::connect(const Server& server, const rtc::ProxyInfo& /*proxy*/) {
  const rtc::SocketAddress asked(server.host, server.port);
  if (!asked.IsUnresolvedIP()) {
    return tasks_.post(rtc::Thread::Current(), [this, asked] { open(asked); });
  }
  lookUp_.start(asked, [this, asked](std::vector<rtc::IPAddress> addresses, int /*error*/) {
    if (addresses.empty()) return owner_->onClosed();
    rtc::SocketAddress found = asked;
    found.SetResolvedIP(addresses.back());
    open(found);
  });
}

void UDPSignalTransport::open(const rtc::SocketAddress& server) {
  socket_.reset(rtc::Thread::Current()->socketserver()->CreateSocket(server.family(), SOCK_DGRAM));
  if (!socket_ || socket_->Connect(server) != 0) {
    WYL_LOG_OF(this, WARNING) << "Connect failed. rv=" << (socket_ ? socket_->GetError() : 0);
    return owner_->onClosed();
  }
  socket_->SignalReadEvent.connect(this, &UDPSignalTransport::onReadable);
  lastReceived_ = rtc::TimeMillis();
  owner_->onConnected(server, socket_->GetLocalAddress());
}

void UDPSignalTransport::send(const std::vector<std::string>& bodies) {
  for (const std::string& body : bodies) {
    std::string frame;
    appendFrame(body, &frame);
    ikcp_send(kcp_.get(), frame.data(), static_cast<int>(frame.size()));
    segments_ += (frame.size() + kcp_->mss - 1) / kcp_->mss;
    ends_.push_back(segments_);
  }
  wakeUp();
}

void UDPSignalTransport::close() {
  owner_ = nullptr;
  lookUp_.cancel();
  tasks_.cancelAll();
  if (socket_) socket_->Close();
}

/// What the network does not take now is repeated by KCP.
int UDPSignalTransport::sendDatagram(const char* bytes, int size, ikcpcb*, void* transport) {
  return static_cast<UDPSignalTransport*>(transport)->socket_->Send(bytes, size);
}

void UDPSignalTransport::onReadable(rtc::Socket* socket) {
  for (int size = 1; size > 0;) {
    size = socket->Recv(datagram_.data(), datagram_.size(), nullptr);
    if (size <= 0 || ikcp_input(kcp_.get(), datagram_.data(), size) != 0) continue;
    lastReceived_ = rtc::TimeMillis();
  }
  countDeliveries();
  wakeUp();
  readMessages();
}

void UDPSignalTransport::readMessages() {
  for (int size = ikcp_peeksize(kcp_.get()); size >= 0 && owner_; size = ikcp_peeksize(kcp_.get())) {
    message_.resize(size);
    ikcp_recv(kcp_.get(), message_.data(), size);
    for (std::string_view rest = message_; !rest.empty() && owner_;) {
      const rtc::ArrayView<char> room = incoming_.room();
      const size_t count = std::min(rest.size(), room.size());
      std::memcpy(room.data(), rest.data(), count);
      incoming_.received(count);
      rest.remove_prefix(count);
      for (auto body = incoming_.next(); body && owner_; body = incoming_.next()) owner_->onReceived(*body);
    }
  }
}

/// The server acknowledges segments in order; the numbers may pass 2^32.
void UDPSignalTransport::countDeliveries() {
  const auto isDelivered = [this](uint32_t end) { return static_cast<int32_t>(kcp_->snd_una - end) >= 0; };
  for (; !ends_.empty() && isDelivered(ends_.front()); ends_.pop_front()) ++*delivered_;
}

void UDPSignalTransport::work() {
  ikcp_update(kcp_.get(), now());
  isAwake_ = false;
  if (ikcp_waitsnd(kcp_.get()) > 0 || kcp_->ackcount > 0) wakeUp();
}

void UDPSignalTransport::wakeUp() {
  if (std::exchange(isAwake_, true) || !owner_) return;
  tasks_.postDelayed(kWork, rtc::Thread::Current(), webrtc::TimeDelta::Millis(kInterval), [this] { work(); });
}

}  // namespace rtcbase
