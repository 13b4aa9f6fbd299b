#include "wyl/room/takenpackets.h"

namespace rtcimp {
namespace {

constexpr size_t kMost = 10'000;

}  // namespace

bool TakenPackets::add(const room_pdu::Packet& packet) {
  const Packet next = {packet.src(), numberOf(packet)};
  if (next.second == 0) return true;
  if (!known_.insert(next).second) return false;
  inOrder_.push_back(next);
  if (inOrder_.size() > kMost) {
    known_.erase(inOrder_.front());
    inOrder_.pop_front();
  }
  return true;
}

}  // namespace rtcimp
