#ifndef TESTS_SERVICE_PDU_H_
#define TESTS_SERVICE_PDU_H_

#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

/// A PDU that has no number yet, from one node to another; 0 is the server.
inline room_pdu::Packet makePdu(room_pdu::RoomPduType type, int src = 0, int dst = 0) {
  room_pdu::Packet pdu;
  pdu.set_type(type);
  pdu.set_src(src);
  pdu.set_dst(dst);
  return pdu;
}

inline room_pdu::Packet makePdu(room_pdu::RoomPduType type, const google::protobuf::MessageLite& body, int src = 0,
                                int dst = 0) {
  room_pdu::Packet pdu = makePdu(type, src, dst);
  pdu.set_body(body.SerializePartialAsString());
  return pdu;
}

/// With whatever fields are readable.
template <typename Body>
Body bodyOf(const room_pdu::Packet& pdu) {
  Body body;
  body.ParsePartialFromString(pdu.body());
  return body;
}

}  // namespace wyltest

#endif  // TESTS_SERVICE_PDU_H_
