#ifndef WYL_ROOM_TAKENPACKETS_H_
#define WYL_ROOM_TAKENPACKETS_H_

#include <cstdint>
#include <deque>
#include <set>
#include <utility>

#include "wyl/pdu/packet.h"

namespace rtcimp {

/// The packets of participants that have come lately. What somebody had sent on a connection that fell silent is sent
/// again on the next one, and comes twice when the service has only stood still meanwhile.
class TakenPackets {
 public:
  /// False for one that came before. Those without a number always count as new.
  bool add(const room_pdu::Packet& packet);

  /// The room is entered anew: the service tells again what there is.
  void clear();

 private:
  using Packet = std::pair<int32_t, uint64_t>;  // Its sender and its number.

  std::set<Packet> known_;
  std::deque<Packet> inOrder_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_TAKENPACKETS_H_
