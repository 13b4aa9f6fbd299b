#ifndef WYL_WYLBASE_SOCKET_SYSTEMPROXY_H_
#define WYL_WYLBASE_SOCKET_SYSTEMPROXY_H_

#include <string>
#include <string_view>

#include "rtc_base/proxy_info.h"

namespace rtcbase {

/// Whom a connection is for.
struct ProxyDestination {
  std::string host;  ///< Empty for none in particular.
  int port = 0;
  bool isPlainHttp = false;  ///< Otherwise the proxy has to tunnel.
};

/// What the environment says in `https_proxy` (for plain HTTP `http_proxy`), `all_proxy` and `no_proxy`, in small or
/// capital letters. Of an unknown kind when there is no scheme. Of type none without a proxy for this destination.
rtc::ProxyInfo proxyOfEnvironment(const ProxyDestination& destination);

/// What Firefox uses, by the settings of its default profile; only a proxy that was set by hand counts.
/// `folder` is where its profiles are.
rtc::ProxyInfo proxyOfFirefox(const std::string& folder, const ProxyDestination& destination);
std::string firefoxFolder();

/// Whether one of the exceptions in a list names the destination: a host, which may have "*" in it, ".domain", an
/// address or "address/bits", each perhaps with ":port".
bool isException(const ProxyDestination& destination, std::string_view list);

/// A proxy with "scheme://", "user:password@" and a port, or without. Of type none when it is unreadable.
rtc::ProxyInfo readProxy(const std::string& text);

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_SYSTEMPROXY_H_
