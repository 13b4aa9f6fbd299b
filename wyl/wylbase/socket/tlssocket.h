#ifndef WYL_WYLBASE_SOCKET_TLSSOCKET_H_
#define WYL_WYLBASE_SOCKET_TLSSOCKET_H_

#include <memory>
#include <string>

#include "rtc_base/socket.h"

namespace rtcbase {

/// Runs TLS over a socket from the moment it connects. The server must show a certificate that the system's roots vouch
/// for and that names `host`, which may be an address. Null when TLS cannot be set up.
std::unique_ptr<rtc::Socket> startTls(std::unique_ptr<rtc::Socket> socket, const std::string& host);

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_TLSSOCKET_H_
