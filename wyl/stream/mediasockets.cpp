#include "wyl/stream/mediasockets.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "p2p/base/async_stun_tcp_socket.h"
#include "rtc_base/async_tcp_socket.h"
#include "rtc_base/thread.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/socket/connector.h"
#include "wyl/wylbase/socket/deliverycount.h"
#include "wyl/wylbase/socket/proxysetting.h"

namespace rtcimp {
namespace {

using webrtc::TimeDelta;

constexpr int kTls = rtc::PacketSocketFactory::OPT_TLS | rtc::PacketSocketFactory::OPT_TLS_INSECURE;

constexpr int kNextAttempt = 1;                          // Timer.
constexpr TimeDelta kPatience = TimeDelta::Seconds(10);  // With a proxy that says nothing.
constexpr TimeDelta kShortestPause = TimeDelta::Seconds(1);
constexpr TimeDelta kLongestPause = TimeDelta::Seconds(16);
constexpr TimeDelta kLongestSilence = TimeDelta::Seconds(2);

/// Packets to one server and back. While there is no connection, or the system takes no more, they are lost, as they
/// are over UDP, and ICE decides what to think of that.
class RoutedSocket final : public rtc::AsyncPacketSocket {
 public:
  RoutedSocket(const rtc::SocketAddress& local, const rtc::SocketAddress& server, int options)
      : local_(local),
        server_(server),
        isRelay_((options & rtc::PacketSocketFactory::OPT_STUN) != 0),
        target_{server.hostname().empty() ? server.ipaddr().ToString() : server.hostname(), server.port(),
                (options & kTls) != 0} {
    connect();
  }

  /// The media engine uses no connection whose address is not that of its network. Behind a proxy that says nothing, so
  /// the socket goes by the address that was asked for.
  rtc::SocketAddress GetLocalAddress() const override { return local_; }
  rtc::SocketAddress GetRemoteAddress() const override { return server_; }
  State GetState() const override { return isConnected_ ? STATE_CONNECTED : STATE_CONNECTING; }

  int Send(const void* bytes, size_t size, const rtc::PacketOptions& options) override {
    if (isConnected_) socket_->Send(bytes, size, options);
    return static_cast<int>(size);
  }
  int SendTo(const void* bytes, size_t size, const rtc::SocketAddress& /*to*/,
             const rtc::PacketOptions& options) override {
    return Send(bytes, size, options);
  }
  int Close() override {
    tasks_.cancelAll();
    connector_.cancel();
    return std::exchange(isConnected_, false) ? socket_->Close() : 0;
  }

  int GetOption(rtc::Socket::Option option, int* value) override {
    return socket_ ? socket_->GetOption(option, value) : SOCKET_ERROR;
  }
  int SetOption(rtc::Socket::Option option, int value) override {
    return socket_ ? socket_->SetOption(option, value) : SOCKET_ERROR;
  }
  int GetError() const override { return socket_ ? socket_->GetError() : 0; }
  void SetError(int error) override {
    if (socket_) socket_->SetError(error);
  }

 private:
  void connect() {
    tasks_.postDelayed(kNextAttempt, rtc::Thread::Current(), kPatience, [this] { connect(); });
    connector_.connect(target_, rtcbase::proxyFor({target_.host, target_.port}),
                       [this](auto socket, int error) { socket ? onConnected(std::move(socket)) : onLost(error); });
  }

  void onConnected(std::unique_ptr<rtc::Socket> connection) {
    tasks_.cancel(kNextAttempt);
    rtcbase::endWhenUnheard(connector_.descriptor(), kLongestSilence);
    rtc::Socket* const stream = connection.release();
    if (isRelay_) {
      socket_ = std::make_unique<cricket::AsyncStunTCPSocket>(stream);
    } else {
      socket_ = std::make_unique<rtc::AsyncTCPSocket>(stream);
    }
    socket_->SignalReadPacket.connect(this, &RoutedSocket::onPacket);
    socket_->SignalSentPacket.connect(this, &RoutedSocket::onSent);
    socket_->SignalReadyToSend.connect(this, &RoutedSocket::onReadyToSend);
    socket_->SubscribeClose(this, [this](AsyncPacketSocket* /*socket*/, int error) { onLost(error); });
    isConnected_ = true;
    pause_ = kShortestPause;
    stream->SignalReadEvent(stream);  // What came before is announced no more.
    std::exchange(wasConnected_, true) ? SignalReadyToSend(this) : SignalConnect(this);
  }

  void onLost(int error) {
    isConnected_ = false;
    tasks_.cancel(kNextAttempt);
    if (isRelay_) return NotifyClosed(error);  // It has forgotten us; the media engine knows how to begin anew.
    const TimeDelta pause = error == ETIMEDOUT ? TimeDelta::Zero() : pause_;  // That took its time.
    tasks_.postDelayed(kNextAttempt, rtc::Thread::Current(), pause, [this] { connect(); });
    pause_ = std::min(2 * pause_, kLongestPause);
  }

  void onPacket(AsyncPacketSocket* /*socket*/, const char* bytes, size_t size, const rtc::SocketAddress& /*from*/,
                const int64_t& time) {
    SignalReadPacket(this, bytes, size, server_, time);
  }
  void onSent(AsyncPacketSocket* /*socket*/, const rtc::SentPacket& packet) { SignalSentPacket(this, packet); }
  void onReadyToSend(AsyncPacketSocket* /*socket*/) { SignalReadyToSend(this); }

  const rtc::SocketAddress local_;
  const rtc::SocketAddress server_;
  const bool isRelay_;
  const rtcbase::Connector::Target target_;

  rtcbase::Connector connector_;
  std::unique_ptr<AsyncPacketSocket> socket_;  // The present one, or the last.
  bool isConnected_ = false;
  bool wasConnected_ = false;
  TimeDelta pause_ = kShortestPause;
  PostedTasks tasks_;
};

}  // namespace

rtc::AsyncPacketSocket* MediaSockets::CreateClientTcpSocket(const rtc::SocketAddress& local,
                                                            const rtc::SocketAddress& server,
                                                            const rtc::ProxyInfo& /*proxy*/,
                                                            const std::string& /*agent*/,
                                                            const rtc::PacketSocketTcpOptions& options) {
  return new RoutedSocket(local, server, options.opts);
}

}  // namespace rtcimp
