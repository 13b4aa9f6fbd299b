#ifndef TESTS_SERVICE_ROOMSERVER_H_
#define TESTS_SERVICE_ROOMSERVER_H_

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "tests/service/clientsession.h"
#include "tests/service/net/server.h"
#include "tests/service/payloadcipher.h"
#include "tests/service/room.h"
#include "tests/service/servicesettings.h"
#include "tests/service/signalconnection.h"
#include "tests/support/arrivals.h"

namespace wyltest {

class Login;
class MediaServer;

struct OpenRequest {
  int32_t priority;  ///< What the client received last.
  bool enciphered;   ///< How the client opened this connection.
  room_pdu::OpenReq body;
};

/// Signalling over TCP and WebSocket: opens connections, keeps them alive, and numbers what it sends.
class RoomServer : public Server, private SignalConnection::Owner {
 public:
  /// The next request to open a connection, be it a client's first or a later one.
  OpenRequest nextOpenRequest();
  /// The next PDU of this type. Each is returned once.
  room_pdu::Packet next(room_pdu::RoomPduType type);
  /// All PDUs of this type so far, oldest first.
  std::vector<room_pdu::Packet> received(room_pdu::RoomPduType type) const;

  /// Sends to every client that has opened; who is away gets it on return. A PDU without a `priority` gets the next
  /// number of each client; one with a `priority` keeps it, and the numbers go on from there.
  void send(const room_pdu::Packet& pdu);
  /// Sends a frame with these bytes in place of a PDU, neither numbered nor enciphered.
  void sendFrame(const std::string& bytes);

  /// Answers requests to open with this result, such as 401; 0 accepts again.
  void refuse(int result);
  /// Answers no requests to open, but everything else.
  void ignoreOpenRequests(bool ignored);

  /// Cuts the connections and forgets whose they were, and who was in which room: who returns has to join again.
  void forget();

  // For the service.

  RoomServer(EventLoop& loop, const ServiceSettings& settings, Login& login, MediaServer& media);

  Room& room(const std::string& id);
  const ServicePorts& ports() const { return ports_; }
  std::string address() const;
  /// Without "ws://" or "wss://".
  std::string webSocketAddress(bool secure) const;

 private:
  void onCut() override;
  void onPdu(SignalConnection& connection, const room_pdu::Packet& pdu) override;
  void handOn(const std::shared_ptr<ClientSession>& session, const room_pdu::Packet& pdu);
  void onClosed(const SignalConnection& connection, const std::string& fault) override;
  void onOpenRequest(SignalConnection& connection, const room_pdu::Packet& pdu);
  std::shared_ptr<ClientSession> sessionFor(const OpenRequest& request);
  void awaitReturn(const std::shared_ptr<ClientSession>& session);
  room_pdu::Packet openReply(int result, const std::string& signalToken) const;

  const ServiceSettings& settings_;
  Login& login_;
  MediaServer& media_;
  std::optional<PayloadCipher> cipher_;
  ServicePorts ports_;

  Arrivals<OpenRequest> openRequests_;
  Arrivals<room_pdu::Packet> pdus_;

  int refusal_ = 0;
  bool ignoresOpenRequests_ = false;
  int lastClient_ = 0;
  std::map<std::string, std::shared_ptr<ClientSession>> sessions_;  // By signal token.
  std::map<std::string, std::unique_ptr<Room>> rooms_;              // By id.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_ROOMSERVER_H_
