#ifndef WYL_WYLBASE_SOCKET_PROXYSETTING_H_
#define WYL_WYLBASE_SOCKET_PROXYSETTING_H_

#include <string>

#include "rtc_base/proxy_info.h"

namespace rtcbase {

/// The proxy that the application has set for the whole process, for HTTP and signalling. From any thread.
void SetProxy(rtc::ProxyType type, const std::string& address, int port, const std::string& userName,
              const std::string& password);
rtc::ProxyInfo GetProxy();

/// The proxy for a signalling connection: the application's, if it has set one; otherwise, when `autoDetect` is on, the
/// one that the system uses. The kit knows no system settings yet and connects directly then.
rtc::ProxyInfo proxyForSignalling(bool autoDetect);

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_PROXYSETTING_H_
