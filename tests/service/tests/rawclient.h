#ifndef TESTS_SERVICE_TESTS_RAWCLIENT_H_
#define TESTS_SERVICE_TESTS_RAWCLIENT_H_

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/service/net/descriptor.h"
#include "tests/service/pdu.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

/// A blocking connection to a port of this machine, for bytes written by hand. Throws when the other end closes or lets
/// it wait for ten seconds.
class RawClient {
 public:
  explicit RawClient(int port);

  void send(const std::string& bytes);
  std::string read(size_t count);
  /// Waits for the end of the connection and returns what came before.
  std::string readAll();
  /// Whether there is something to read now.
  bool hasMore() const;

 private:
  bool readMore();

  Descriptor socket_;
  std::string received_;
  size_t used_ = 0;  // Of `received_`.
};

/// Speaks the room server's protocol in plain over TCP.
class RawSignalClient {
 public:
  explicit RawSignalClient(int port) : connection_(port) {}

  /// `signalToken` and `lastReceived` are those of an earlier connection.
  void askToOpen(const std::string& accessToken, const std::string& signalToken = "", int32_t lastReceived = 0);
  room_pdu::OpenRep openReply();

  /// Asks for a room, on an open connection.
  void askToJoin(const std::string& accessToken, const std::string& roomId, const std::string& userId,
                 const std::string& password = "");
  /// The answer. Who is let in has the media server's candidates from then on.
  room_pdu::InviteRoomRep1 joinReply();
  const std::vector<std::string>& mediaCandidates() const { return mediaCandidates_; }

  void ping(int32_t lastReceived = 0);
  void send(room_pdu::Packet pdu);
  room_pdu::Packet receive();
  /// The body of the next PDU, which has to be of this type.
  template <typename Body>
  Body receive(room_pdu::RoomPduType type) {
    const room_pdu::Packet pdu = receive();
    if (pdu.type() != type) throw std::runtime_error(RoomPduType_Name(pdu.type()) + " came first");
    return bodyOf<Body>(pdu);
  }
  bool hasMore() const { return connection_.hasMore(); }

 private:
  void sendFrame(const std::string& frame);

  RawClient connection_;
  std::vector<std::string> mediaCandidates_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_TESTS_RAWCLIENT_H_
