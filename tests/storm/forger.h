#ifndef TESTS_STORM_FORGER_H_
#define TESTS_STORM_FORGER_H_

#include <google/protobuf/descriptor.h>
#include <google/protobuf/dynamic_message.h>

#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "tests/storm/dice.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

/// Makes messages that a participant may send, out of what others have said and of extremes.
class Forger {
 public:
  /// `bait` is the address of a file that is not what it seems.
  explicit Forger(std::string bait);

  /// Ids, names and numbers that may be of use.
  void hear(const room_pdu::Packet& pdu);

  /// About what is drawn on whiteboards and screens, or about all else.
  enum class Topic { drawings, others };

  /// Something that was heard, of this type or any but drawings, as if this node had said it of itself, and not one of
  /// the others. Nothing when nothing was heard yet.
  std::optional<room_pdu::Packet> claimedBy(int nodeId, const std::vector<int>& others, Dice& dice,
                                            std::optional<room_pdu::RoomPduType> type = std::nullopt);
  /// With anything in its fields, or something that was heard, with a field or two changed.
  room_pdu::Packet forged(Topic topic, Dice& dice);

 private:
  using Message = google::protobuf::Message;

  room_pdu::Packet invented(Topic topic, Dice& dice);
  std::unique_ptr<Message> bodyOf(const room_pdu::Packet& pdu);
  void learn(const Message& message);
  static void replaceNodes(Message& message, const std::vector<int>& others, int nodeId);
  void distort(Message& message, Dice& dice);
  void fill(Message& message, Dice& dice, int depth);
  void add(Message& message, const google::protobuf::FieldDescriptor& field, Dice& dice, int depth);
  std::string text(Dice& dice) const;
  int64_t number(Dice& dice) const;

  const std::string bait_;
  google::protobuf::DescriptorPool schema_;
  google::protobuf::DynamicMessageFactory messages_;
  std::deque<room_pdu::Packet> heard_;
  std::deque<std::string> texts_;
  std::deque<int64_t> numbers_;
};

}  // namespace wyltest

#endif  // TESTS_STORM_FORGER_H_
