#include "wyl/pdu/packet.h"

#include <utility>

namespace rtcimp {

std::string packPacket(room_pdu::RoomPduType type, int32_t src, int32_t dst, std::string body, int32_t priority) {
  room_pdu::Packet packet;
  packet.set_type(type);
  packet.set_priority(priority);
  packet.set_src(src);
  packet.set_dst(dst);
  packet.set_body(std::move(body));
  return toBytes(packet);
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
