#ifndef WYL_WYLBASE_SOCKET_DELIVERYCOUNT_H_
#define WYL_WYLBASE_SOCKET_DELIVERYCOUNT_H_

#include <cstddef>
#include <cstdint>
#include <deque>

#include "api/units/time_delta.h"

namespace rtcbase {

/// Counts the messages on a TCP connection that the system at the other end has received. It asks its own system, which
/// knows how many bytes were acknowledged.
class DeliveryCount {
 public:
  /// All bytes that the connection was given so far, sent or not.
  static uint64_t bytesGiven(int descriptor);

  /// Another message ends with this byte, counted as `bytesGiven` does.
  void add(int descriptor, uint64_t end);

  /// How many messages have arrived, from the first. 0 once the other end has closed the connection: somebody there has
  /// received them and may have had no use for them any more.
  size_t delivered(int descriptor);

 private:
  std::deque<uint64_t> ends_;  // Of the messages after the first `count_`.
  size_t count_ = 0;
};

/// Ends a TCP connection at once. What has not arrived yet never does, while after closing the system would go on
/// trying.
void resetConnection(int descriptor);

/// The same when the process ends without a word, or no more.
void resetWithProcess(int descriptor, bool isReset);

/// Ends a TCP connection (ETIMEDOUT) when the other end's system has not answered for so long, even if nothing was
/// sent. See docs/returning.md, "Another network".
void endWhenUnheard(int descriptor, webrtc::TimeDelta time);

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_DELIVERYCOUNT_H_
