#ifndef TESTS_SERVICE_NET_BADLINK_H_
#define TESTS_SERVICE_NET_BADLINK_H_

#include <functional>
#include <string_view>

#include "tests/service/net/eventloop.h"
#include "tests/support/link.h"

namespace wyltest {

/// One direction of a link, on the loop's thread.
class BadLink {
 public:
  BadLink(EventLoop& loop, const LinkQuality& quality) : loop_(loop), link_(quality) {}

  /// From the next packet on.
  void change(const LinkQuality& quality) { link_.change(quality); }

  /// Calls `arrive` with the packet: at once when nothing delays it, later, or never.
  void carry(std::string_view packet, std::function<void(std::string_view packet)> arrive);

 private:
  EventLoop& loop_;
  Link link_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_BADLINK_H_
