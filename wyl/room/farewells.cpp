#include "wyl/room/farewells.h"

#include <utility>

namespace rtcimp {

void Farewells::add(const std::shared_ptr<SignalSession>& session, const std::string& pdu) {
  if (session->GetState() != SignalState::reconnecting) {
    session->DisConnect();
    return;
  }
  session->AddListener(this);
  farewells_[session] = pdu;
}

void Farewells::clear() {
  for (const auto& [session, pdu] : std::exchange(farewells_, {})) {
    session->RemoveListener(this);
    session->DisConnect();
  }
}

void Farewells::OnStateChange(SignalSession* session, SignalState state, int /*err*/) {
  if (state == SignalState::reconnecting) return;
  const auto ended = farewells_.extract(session->shared_from_this());
  session->RemoveListener(this);
  if (state == SignalState::open) session->Send(ended.mapped());
  session->DisConnect();
}

}  // namespace rtcimp
