#ifndef WYL_WYLBASE_SOCKET_HTTPTUNNEL_H_
#define WYL_WYLBASE_SOCKET_HTTPTUNNEL_H_

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "rtc_base/proxy_info.h"
#include "rtc_base/socket.h"
#include "rtc_base/socket_adapters.h"
#include "rtc_base/socket_address.h"

namespace rtcbase {

/// "host:port". The media engine's own `ToString` ends the process when a name has a thousand letters.
std::string toHostAndPort(const rtc::SocketAddress& address);

/// What to say in "Proxy-Authorization": the answer to the first challenge that the kit knows (Basic, Digest). Empty
/// when there is none.
std::string answerProxy(const std::vector<std::string>& challenges, const rtc::ProxyInfo& proxy,
                        const std::string& method, const std::string& target);

/// Has an HTTPS proxy connect a socket to a server, which the proxy looks up itself. Once connected, everything passes.
class HttpTunnel : public rtc::BufferedReadAdapter {
 public:
  /// Outlives the tunnel: a proxy that asks who we are gets the answer on another connection.
  struct Login {
    std::string answer;
    bool isAsked = false;  ///< The tunnel has closed for that reason.
    bool isHttp = false;   ///< The proxy has said something in HTTP.
  };

  HttpTunnel(std::unique_ptr<rtc::Socket> socket, std::string agent, const rtc::ProxyInfo& proxy, Login& login);

  int Connect(const rtc::SocketAddress& server) override;
  rtc::SocketAddress GetRemoteAddress() const override { return server_; }
  ConnState GetState() const override;

 private:
  void OnConnectEvent(rtc::Socket* socket) override;
  void ProcessInput(char* data, size_t* size) override;
  void onReply(std::string_view head);
  void onChallenged(std::string_view head);
  void refuse(int error);

  const std::string agent_;
  const rtc::ProxyInfo proxy_;  // With its address.
  Login& login_;
  rtc::SocketAddress server_;
  bool isOpen_ = false;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_HTTPTUNNEL_H_
