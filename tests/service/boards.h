#ifndef TESTS_SERVICE_BOARDS_H_
#define TESTS_SERVICE_BOARDS_H_

#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <utility>

#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

/// What was said about a room's whiteboards and drawn on them, for those who come later.
///
/// Whoever comes back draws everything anew. So that the story does not grow with each return, what is said again takes
/// the place of what a clear has made void.
class Boards {
 public:
  /// What somebody says in the name of others is not kept, nor about their boards, which everybody may change but only
  /// they may end or show, nor more than clients take of one.
  void add(const room_pdu::Packet& pdu, const std::string& sender);

  /// In the order in which it was said. Of a removed board only that it was removed: somebody may come back who knows
  /// it.
  const std::list<room_pdu::Packet>& story() const { return story_; }

  void clear();

 private:
  using Story = std::list<room_pdu::Packet>;
  struct Told {
    Story::iterator place;
    uint64_t number = 0;  // Grows from one to the next.
  };
  /// What one user has drawn on one board.
  struct Drawing {
    std::map<std::string, Told> objects;  // Where each was added last, by id.
    Told cleared;                         // Last, if ever.
  };

  void forget(const std::string& boardId);
  void addDrawn(const room_pdu::Packet& pdu);
  void tell(const room_pdu::Packet& pdu, Told& told);
  bool hasRoomFor(const room_pdu::Packet& pdu, bool isEnd);
  Story::iterator keep(const room_pdu::Packet& pdu);
  Story::iterator drop(Story::iterator place);

  Story story_;
  std::map<int32_t, size_t> kept_;                                   // Bytes of it, by who has said them.
  std::map<std::string, std::string> owners_;                        // Of boards.
  std::map<std::pair<std::string, std::string>, Drawing> drawings_;  // By board and user.
  uint64_t lastNumber_ = 0;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_BOARDS_H_
