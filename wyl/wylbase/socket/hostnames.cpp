#include <netdb.h>

#include "rtc_base/ip_address.h"
#include "wyl/log/log.h"

/// The system's answers for host names, for the kit and for the media engine, whose calls of `getaddrinfo` the linker
/// leads here. Some systems fail to answer for all kinds of addresses at once, though they know one of them.
extern "C" {

int __real_getaddrinfo(const char* host, const char* service,  // NOLINT(bugprone-reserved-identifier): the linker's.
                       const addrinfo* hints, addrinfo** found);
int __wrap_getaddrinfo(const char* host, const char* service,  // NOLINT(bugprone-reserved-identifier)
                       const addrinfo* hints, addrinfo** found);

int __wrap_getaddrinfo(const char* host, const char* service, const addrinfo* hints, addrinfo** found) {
  if (!hints) return __real_getaddrinfo(host, service, hints, found);
  WYL_LOG(INFO) << "ResolveHostname hostnmae=" << host << ",family=" << hints->ai_family;
  addrinfo wanted = {};
  wanted.ai_flags = hints->ai_flags;
  wanted.ai_socktype = SOCK_STREAM;  // Else each address comes once for each kind of socket.

  int error = 0;
  for (const int family : {AF_UNSPEC, AF_INET6, AF_INET}) {
    wanted.ai_family = family;
    error = __real_getaddrinfo(host, service, &wanted, found);
    if (error == 0) break;
    WYL_LOG(INFO) << "getaddrinfo family=" << family << ",ret=" << error;
  }
  if (error != 0) {
    WYL_LOG(WARNING) << "getaddrinfo failed. ret=" << error << ",hostname=" << host;
    return error;
  }
  for (const addrinfo* entry = *found; entry; entry = entry->ai_next) {
    rtc::IPAddress address;
    if (rtc::IPFromAddrInfo(const_cast<addrinfo*>(entry), &address)) {
      WYL_LOG(INFO) << "add ip:" << address.ToSensitiveString();
    }
  }
  return 0;
}
}
