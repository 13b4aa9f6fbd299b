#ifndef WYL_ROOM_FAREWELLS_H_
#define WYL_ROOM_FAREWELLS_H_

#include <map>
#include <memory>
#include <string>

#include "wyl/wylbase/signalsession/signalsession.h"

namespace rtcimp {

/// Who leaves a room while the connection is lost would stay in it, for the others, until the server gives him up. Here
/// the session goes on without him until it is back and has taken his last word, or ends. On "SDKThread".
class Farewells final : private SignalSession::Listener {
 public:
  ~Farewells() { clear(); }

  /// `session` is closed at once unless it is reconnecting.
  void add(const std::shared_ptr<SignalSession>& session, const std::string& pdu);
  void clear();

 private:
  void OnStateChange(SignalSession* session, SignalState state, int err) override;
  void OnReceive(SignalSession* /*session*/, const room_pdu::Packet& /*pdu*/) override {}

  std::map<std::shared_ptr<SignalSession>, std::string> farewells_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_FAREWELLS_H_
