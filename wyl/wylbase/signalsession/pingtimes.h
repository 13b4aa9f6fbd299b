#ifndef WYL_WYLBASE_SIGNALSESSION_PINGTIMES_H_
#define WYL_WYLBASE_SIGNALSESSION_PINGTIMES_H_

#include <algorithm>

#include "wyl/pdu/packet.h"

namespace rtcimp {

/// When a session asks its server whether it is there, and when it gives up. In milliseconds.
struct PingTimes {
  int timeout = 8000;
  int interval = 1000;

  /// The server's wishes, within sensible limits.
  void take(const room_pdu::OpenRep& reply) {
    if (reply.ping_timeout() > 0) timeout = std::clamp(reply.ping_timeout(), 1000, 120000);
    if (reply.ping_interval() > 0) interval = std::clamp(reply.ping_interval(), 500, 60000);
  }
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_SIGNALSESSION_PINGTIMES_H_
