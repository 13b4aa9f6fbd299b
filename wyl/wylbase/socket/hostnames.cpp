#include <netdb.h>

#include <string>
#include <vector>

#include "absl/strings/string_view.h"
#include "rtc_base/ip_address.h"
#include "wyl/log/log.h"

/// The addresses of a host, for the kit and for the media engine, whose own function of that name the linker replaces.
/// Some systems fail to answer for all kinds of addresses at once, though they know one of them. And who asks for a
/// kind that a host does not have gets the others.
#define WYL_RESOLVE "_ZN3rtc15ResolveHostnameEN4absl7debian311string_viewEiPSt6vectorINS_9IPAddressESaIS4_EE"

namespace {

using Addresses = std::vector<rtc::IPAddress>;

int ask(const std::string& host, addrinfo** found) {
  addrinfo wanted = {};
  wanted.ai_flags = AI_ADDRCONFIG;
  wanted.ai_socktype = SOCK_STREAM;  // Else each address comes once for each kind of socket.
  int error = 0;
  for (const int family : {AF_UNSPEC, AF_INET6, AF_INET}) {
    wanted.ai_family = family;
    error = getaddrinfo(host.c_str(), nullptr, &wanted, found);
    if (error == 0) return 0;
    WYL_LOG(INFO) << "getaddrinfo family=" << family << ",ret=" << error;
  }
  WYL_LOG(WARNING) << "getaddrinfo failed. ret=" << error << ",hostname=" << host;
  return error;
}

}  // namespace

int resolveHostname(absl::string_view host, int family, Addresses* addresses) asm("__wrap_" WYL_RESOLVE);

int resolveHostname(absl::string_view host, int family, Addresses* addresses) {
  if (!addresses) return -1;
  WYL_LOG(INFO) << "ResolveHostname hostnmae=" << std::string(host) << ",family=" << family;
  addresses->clear();
  addrinfo* found = nullptr;
  if (const int error = ask(std::string(host), &found)) return error;
  Addresses others;
  for (addrinfo* entry = found; entry; entry = entry->ai_next) {
    rtc::IPAddress address;
    if (!rtc::IPFromAddrInfo(entry, &address)) continue;
    const bool isWanted = family == AF_UNSPEC || family == entry->ai_family;
    WYL_LOG(INFO) << (isWanted ? "add ip:" : "drop addr:") << address.ToSensitiveString();
    (isWanted ? *addresses : others).push_back(address);
  }
  freeaddrinfo(found);
  if (addresses->empty()) *addresses = std::move(others);
  return 0;
}
