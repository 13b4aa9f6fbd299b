#ifndef WYL_WYLBASE_SOCKET_PROXYSETTING_H_
#define WYL_WYLBASE_SOCKET_PROXYSETTING_H_

#include <string>

#include "rtc_base/proxy_info.h"
#include "rtc_base/socket_address.h"
#include "wyl/wylbase/socket/systemproxy.h"

namespace rtcbase {

/// The proxy that the application has set for the whole process, for HTTP and signalling. From any thread.
void SetProxy(rtc::ProxyType type, const std::string& address, int port, const std::string& userName,
              const std::string& password);
rtc::ProxyInfo GetProxy();

/// The proxy for a new connection: the application's, if it has set one; otherwise, when `autoDetect` is on, the one
/// that the environment names. Without either, `autodetect` of the result allows the browser's when the direct way is
/// closed.
rtc::ProxyInfo proxyFor(const ProxyDestination& destination, bool autoDetect = true);

/// The browser's proxy for a destination that cannot be reached directly; of type none without one.
rtc::ProxyInfo proxyOfBrowser(const ProxyDestination& destination);
/// Whether that was the way the last time, so that the next connection begins with it.
void rememberBrowsersProxy(bool isNeeded);

/// What a proxy of unknown kind has turned out to be; `proxyFor` says so from then on.
void rememberKindOfProxy(const rtc::SocketAddress& address, rtc::ProxyType type);

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_PROXYSETTING_H_
