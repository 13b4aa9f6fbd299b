#ifndef WYL_ROOM_TAKENPACKETS_H_
#define WYL_ROOM_TAKENPACKETS_H_

#include <cstdint>
#include <deque>
#include <set>
#include <utility>

#include "wyl/pdu/packet.h"

namespace rtcimp {

/// What participants have said lately. Whose connection falls silent says it again on the next one, and it comes twice
/// when the service has only stood still meanwhile, perhaps in another stay than before.
class TakenPackets {
 public:
  /// False for one that came before. Those without a number are no news, and always taken.
  bool add(const room_pdu::Packet& packet);

 private:
  using Packet = std::pair<int32_t, uint64_t>;  // Its sender and its number.

  std::set<Packet> known_;
  std::deque<Packet> inOrder_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_TAKENPACKETS_H_
