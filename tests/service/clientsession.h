#ifndef TESTS_SERVICE_CLIENTSESSION_H_
#define TESTS_SERVICE_CLIENTSESSION_H_

#include <chrono>
#include <deque>
#include <memory>
#include <string>

#include "tests/service/signalconnection.h"

namespace wyltest {

/// What the room server knows of a client, over all its connections: the numbers of its PDUs, and the PDUs that it has
/// not confirmed, which are sent again when it returns.
class ClientSession {
 public:
  /// `id` names the client to people. The numbers go on from what it received last, perhaps from a service that forgot.
  ClientSession(int id, int32_t lastReceived);

  int id() const { return id_; }
  const std::string& signalToken() const { return signalToken_; }

  /// Uses this connection from now on. Returns how many PDUs were sent again.
  size_t connect(const std::shared_ptr<SignalConnection>& connection);

  /// The client says what it received last.
  void confirm(int32_t lastReceived);
  std::chrono::steady_clock::duration silence() const { return std::chrono::steady_clock::now() - lastHeard_; }

  /// Gives the PDU the next number, unless it has one.
  void send(room_pdu::Packet pdu);
  void sendFrame(std::string_view frame);

 private:
  const int id_;
  const std::string signalToken_;
  std::weak_ptr<SignalConnection> connection_;
  int32_t lastNumber_;
  std::deque<room_pdu::Packet> unconfirmed_;
  std::chrono::steady_clock::time_point lastHeard_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_CLIENTSESSION_H_
