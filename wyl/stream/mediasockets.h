#ifndef WYL_STREAM_MEDIASOCKETS_H_
#define WYL_STREAM_MEDIASOCKETS_H_

#include <string>

#include "p2p/base/basic_packet_socket_factory.h"

namespace rtcimp {

/// Sockets for media. What goes over TCP finds its way through proxies as signalling and HTTP do
/// (`rtcbase::Connector`), and finds it again after a loss: the media engine itself tries once. UDP goes straight,
/// since no proxy carries it.
class MediaSockets : public rtc::BasicPacketSocketFactory {
 public:
  using BasicPacketSocketFactory::BasicPacketSocketFactory;

 private:
  rtc::AsyncPacketSocket* CreateClientTcpSocket(const rtc::SocketAddress& local, const rtc::SocketAddress& server,
                                                const rtc::ProxyInfo& proxy, const std::string& agent,
                                                const rtc::PacketSocketTcpOptions& options) override;
};

}  // namespace rtcimp

#endif  // WYL_STREAM_MEDIASOCKETS_H_
