#ifndef TESTS_SUPPORT_DEADADDRESS_H_
#define TESTS_SUPPORT_DEADADDRESS_H_

#include <arpa/inet.h>
#include <dlfcn.h>
#include <netdb.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <cstring>

#include "tests/service/net/descriptor.h"

/// What happens to those who ask for the host "at.times".
enum class NameServer { answers, refuses, isSilent };
inline std::atomic<NameServer> nameServer{NameServer::answers};

/// The look-up of a program that includes this, which only one of its files can do. Two hosts have an address only for
/// those who ask for its family and no other.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found) {
  static const auto real = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
  const auto onlyFor = [&](int family, const char* address) {
    addrinfo wanted = *hints;
    wanted.ai_flags &= ~AI_ADDRCONFIG;  // Whatever networks the machine has.
    return wanted.ai_family == family ? real(address, service, &wanted, found) : EAI_AGAIN;
  };
  if (std::strcmp(name, "six.only") == 0) return onlyFor(AF_INET6, "::1");
  if (std::strcmp(name, "four.only") == 0) return onlyFor(AF_INET, "127.0.0.1");
  if (std::strcmp(name, "at.times") == 0) {
    while (nameServer == NameServer::isSilent) pause();
    return nameServer == NameServer::refuses ? EAI_AGAIN : real("127.0.0.1", service, hints, found);
  }
  if (std::strcmp(name, "two.addresses") != 0) return real(name, service, hints, found);
  real("127.0.0.2", service, hints, found);
  addrinfo* last = *found;
  while (last->ai_next) last = last->ai_next;
  return real("127.0.0.1", service, hints, &last->ai_next);
}

namespace wyltest {

/// While it lives, the host "two.addresses" has first an address that does not answer at this port, then 127.0.0.1.
class DeadAddress {
 public:
  explicit DeadAddress(int port) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = inet_addr("127.0.0.2");
    const auto* const generic = reinterpret_cast<const sockaddr*>(&address);
    isReady_ = bind(listening_.get(), generic, sizeof(address)) == 0 && listen(listening_.get(), 0) == 0 &&
               connect(onlyGuest_.get(), generic, sizeof(address)) == 0;  // There is room for one, who is never served.
  }
  bool isReady() const { return isReady_; }

  /// There is room for everybody who asks from now on.
  void answer() const { listen(listening_.get(), SOMAXCONN); }

 private:
  const Descriptor listening_{socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  const Descriptor onlyGuest_{socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  bool isReady_ = false;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_DEADADDRESS_H_
