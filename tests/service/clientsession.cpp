#include "tests/service/clientsession.h"

#include <algorithm>

#include "tests/service/digest.h"

namespace wyltest {

ClientSession::ClientSession(int id, int32_t lastReceived)
    : id_(id),
      signalToken_(hexadecimal(randomBytes(16))),
      lastNumber_(lastReceived),
      lastHeard_(std::chrono::steady_clock::now()) {}

size_t ClientSession::connect(const std::shared_ptr<SignalConnection>& connection) {
  const auto former = connection_.lock();
  if (former && former != connection) former->close();
  connection_ = connection;
  for (const room_pdu::Packet& pdu : unconfirmed_) connection->sendPdu(pdu);
  return unconfirmed_.size();
}

void ClientSession::confirm(int32_t lastReceived) {
  lastHeard_ = std::chrono::steady_clock::now();
  std::erase_if(unconfirmed_, [&](const room_pdu::Packet& pdu) { return pdu.priority() <= lastReceived; });
}

void ClientSession::send(room_pdu::Packet pdu) {
  if (!pdu.has_priority()) pdu.set_priority(lastNumber_ + 1);
  lastNumber_ = std::max(lastNumber_, pdu.priority());
  if (const auto connection = connection_.lock()) connection->sendPdu(pdu);
  unconfirmed_.push_back(std::move(pdu));
}

void ClientSession::sendFrame(std::string_view frame) {
  if (const auto connection = connection_.lock()) connection->sendFrame(frame);
}

}  // namespace wyltest
