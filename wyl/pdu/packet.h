#ifndef WYL_PDU_PACKET_H_
#define WYL_PDU_PACKET_H_

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace rtcimp {

/// The envelope of a command that the client sends, with all fields written. `dst` 0 is the room server; `priority` is
/// for the packet that opens a connection.
std::string packPacket(room_pdu::RoomPduType type, int32_t src, int32_t dst, std::string body, int32_t priority = 0);

/// Gives a command a number of its sender's, by which its receivers know it when it comes twice. The schema has no
/// field for that; the service hands on what it does not know.
void addNumber(std::string* packet, uint64_t number);
/// 0 when it has none.
uint64_t numberOf(const room_pdu::Packet& packet);

/// Reads an envelope. A missing field is no fault (a keep-alive has few); bytes that are no envelope give nothing. The
/// type of a command that the schema does not know reads 0 and is among the unknown fields.
std::optional<room_pdu::Packet> parsePacket(std::string_view bytes);

/// The bytes of a message, with whatever fields are set.
std::string toBytes(const google::protobuf::MessageLite& message);

/// Reads the body of a command. False when the bytes are no such message; fields that were read before stay.
bool parseBody(std::string_view bytes, google::protobuf::MessageLite* message);

/// The same for a message that is of no use in parts: false also when a required field is missing.
bool parseCompleteBody(std::string_view bytes, google::protobuf::MessageLite* message);

}  // namespace rtcimp

#endif  // WYL_PDU_PACKET_H_
