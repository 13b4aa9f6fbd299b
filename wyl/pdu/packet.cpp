#include "wyl/pdu/packet.h"

#include <utility>

namespace rtcimp {
namespace {

/// What stands before a number: field 1000, and that it has eight bytes.
constexpr std::string_view kNumber = "\xC1\x3E";

}  // namespace

std::string packPacket(room_pdu::RoomPduType type, int32_t src, int32_t dst, std::string body, int32_t priority) {
  room_pdu::Packet packet;
  packet.set_type(type);
  packet.set_priority(priority);
  packet.set_src(src);
  packet.set_dst(dst);
  packet.set_body(std::move(body));
  return toBytes(packet);
}

void addNumber(std::string* packet, uint64_t number) {
  packet->append(kNumber);
  for (int i = 0; i < 8; ++i) packet->push_back(static_cast<char>(number >> 8 * i));
}

uint64_t numberOf(const room_pdu::Packet& packet) {
  const std::string_view unknown = packet.unknown_fields();
  if (unknown.size() < kNumber.size() + 8) return 0;
  const std::string_view field = unknown.substr(unknown.size() - kNumber.size() - 8);  // Later ones come behind.
  if (!field.starts_with(kNumber)) return 0;
  uint64_t number = 0;
  for (const char byte : field.substr(kNumber.size()))
    number = number >> 8 | uint64_t{static_cast<uint8_t>(byte)} << 56;
  return number;
}

std::optional<room_pdu::Packet> parsePacket(std::string_view bytes) {
  room_pdu::Packet packet;
  if (!parseBody(bytes, &packet)) return {};
  return packet;
}

std::string toBytes(const google::protobuf::MessageLite& message) {
  // The checked forms end the process when a required field is missing.
  return message.SerializePartialAsString();
}

bool parseBody(std::string_view bytes, google::protobuf::MessageLite* message) {
  return message->ParsePartialFromArray(bytes.data(), static_cast<int>(bytes.size()));
}

bool parseCompleteBody(std::string_view bytes, google::protobuf::MessageLite* message) {
  // The checked parse would write about the missing fields to standard error.
  return parseBody(bytes, message) && message->IsInitialized();
}

}  // namespace rtcimp
