#include "tests/service/roomserver.h"

#include <cstdlib>
#include <stdexcept>
#include <string_view>

#include "tests/service/login.h"
#include "tests/service/net/certificate.h"
#include "tests/service/pdu.h"

namespace wyltest {
namespace {

/// The node that the service signs with, for a client of that id.
int signatureFor(int client, const ServiceSettings& settings) {
  return settings.node == ServiceSettings::kReceiver ? client : settings.node;
}

/// What concerns one connection only does not count.
room_pdu::Packet unnumbered(room_pdu::Packet pdu) {
  pdu.set_priority(0);
  return pdu;
}

std::string nameOf(const std::shared_ptr<ClientSession>& session) {
  return session ? "client " + std::to_string(session->id()) : "an unknown client";
}

/// From a client's list of payload types, such as " vp8:96,h264:100,rsfec:125,"; 0 when parity is not among them.
int parityTypeFrom(const std::string& list) {
  constexpr std::string_view kName = "rsfec:";
  const size_t found = list.find(kName);
  return found == std::string::npos ? 0 : std::atoi(list.c_str() + found + kName.size());
}

}  // namespace

OpenRequest RoomServer::nextOpenRequest() {
  return openRequests_.next([](const OpenRequest&) { return true; }, "OPEN_REQ");
}

room_pdu::Packet RoomServer::next(room_pdu::RoomPduType type) {
  return pdus_.next([type](const room_pdu::Packet& pdu) { return pdu.type() == type; }, RoomPduType_Name(type));
}

std::vector<room_pdu::Packet> RoomServer::received(room_pdu::RoomPduType type) const {
  return pdus_.all([type](const room_pdu::Packet& pdu) { return pdu.type() == type; });
}

void RoomServer::send(const room_pdu::Packet& pdu) {
  loop_.run([&] {
    if (sessions_.empty()) throw std::logic_error("no client has opened a connection to send to");
    for (const auto& [token, session] : sessions_) session->send(pdu);
  });
}

void RoomServer::sendFrame(const std::string& bytes) {
  loop_.run([&] {
    for (const auto& [token, session] : sessions_) session->sendFrame(bytes);
  });
}

void RoomServer::refuse(int result) {
  loop_.run([&] { refusal_ = result; });
}

void RoomServer::ignoreOpenRequests(bool ignored) {
  loop_.run([&] { ignoresOpenRequests_ = ignored; });
}

void RoomServer::forget() {
  loop_.run([this] {
    cutConnections();
    sessions_.clear();
    for (const auto& [id, room] : rooms_) room->forget();
  });
}

RoomServer::RoomServer(EventLoop& loop, const ServiceSettings& settings, Login& login, MediaServer& media)
    : Server(loop, settings.signalLatency, settings.tell), settings_(settings), login_(login), media_(media) {
  if (!settings.signalKey.empty()) cipher_.emplace(settings.signalKey, settings.signalVector);
  const PayloadCipher* const cipher = cipher_ ? &*cipher_ : nullptr;
  SignalConnection::Owner& owner = *this;
  const auto overTcp = [&owner, cipher] { return std::make_shared<TcpSignalConnection>(owner, cipher); };
  const auto overWebSocket = [&owner, cipher] { return std::make_shared<WebSocketSignalConnection>(owner, cipher); };

  ports_.room = serve(settings.ports.room, nullptr, overTcp);
  ports_.webSocket = serve(settings.ports.webSocket, nullptr, overWebSocket);
  ports_.secureWebSocket = serve(settings.ports.secureWebSocket, serverTls(), overWebSocket);
}

Room& RoomServer::room(const std::string& id) {
  Room* found = nullptr;
  loop_.run([&] {
    std::unique_ptr<Room>& room = rooms_[id];
    if (!room) room = std::make_unique<Room>(id, loop_, settings_, login_, media_);
    found = room.get();
  });
  return *found;
}

std::string RoomServer::address() const { return settings_.host + ":" + std::to_string(ports_.room); }

std::string RoomServer::webSocketAddress(bool secure) const {
  return secure ? "localhost:" + std::to_string(ports_.secureWebSocket) + "/signal"
                : settings_.host + ":" + std::to_string(ports_.webSocket) + "/signal";
}

void RoomServer::onCut() {
  openRequests_.takeAll();
  pdus_.takeAll();
}

void RoomServer::onPdu(SignalConnection& connection, const room_pdu::Packet& pdu) {
  pdus_.add(pdu);
  if (pdu.type() == room_pdu::OPEN_REQ) return onOpenRequest(connection, pdu);

  const auto session = connection.session.lock();
  const auto pause = session ? session->speak(pdu) : std::chrono::milliseconds(0);
  if (pause.count() > 0) connection.pause(pause);
  if (pdu.type() == room_pdu::PING) {
    if (session) session->confirm(pdu.priority());
    const int signature = session ? signatureFor(session->id(), settings_) : 0;
    return connection.sendPdu(unnumbered(makePdu(room_pdu::PONG, signature)));
  }
  if (!session) return;  // Was refused.
  try {
    handOn(session, pdu);
  } catch (const std::length_error& error) {  // What clients say may come back in longer PDUs.
    tell(nameOf(session) + " sends " + RoomPduType_Name(pdu.type()) + ": " + error.what());
  }
}

void RoomServer::handOn(const std::shared_ptr<ClientSession>& session, const room_pdu::Packet& pdu) {
  if (pdu.type() == room_pdu::INVITE_ROOM_REQ1) {
    const auto request = bodyOf<room_pdu::InviteRoomReq1>(pdu);
    return room(request.room_id()).onJoinRequest(session, request);
  }
  if (session->room) return session->room->onPdu(*session, pdu);
  tell(nameOf(session) + " sends " + RoomPduType_Name(pdu.type()) + " and is in no room");
}

void RoomServer::onClosed(const SignalConnection& connection, const std::string& fault) {
  const auto session = connection.session.lock();
  if (!fault.empty()) tell(nameOf(session) + " is cut off: " + fault);
  if (!session || !session->disconnect(connection)) return;
  tell(nameOf(session) + " is disconnected");
  awaitReturn(session);
}

void RoomServer::onOpenRequest(SignalConnection& connection, const room_pdu::Packet& pdu) {
  OpenRequest request = {
      .priority = pdu.priority(), .enciphered = connection.isEnciphered(), .body = bodyOf<room_pdu::OpenReq>(pdu)};
  openRequests_.add(request);
  if (ignoresOpenRequests_) return;

  const int result = refusal_ ? refusal_ : login_.knows(request.body.access_tocken()) ? 0 : 401;
  if (result != 0) {
    tell("an unknown client is refused with " + std::to_string(result));
    return connection.sendPdu(openReply(result, ""));
  }
  const auto session = sessionFor(request);
  if (settings_.parity) session->parityType = parityTypeFrom(request.body.version());
  session->confirm(request.priority);
  connection.session = session;
  room_pdu::Packet reply = openReply(0, session->signalToken());
  reply.set_src(signatureFor(session->id(), settings_));
  connection.sendPdu(reply);
  const size_t missed = session->connect(std::static_pointer_cast<SignalConnection>(connection.shared_from_this()));
  tell(nameOf(session) + " is connected" +
       (missed ? " and gets " + std::to_string(missed) + " PDUs that it has missed" : ""));
}

std::shared_ptr<ClientSession> RoomServer::sessionFor(const OpenRequest& request) {
  const auto known = sessions_.find(request.body.signal_tocken());
  if (known != sessions_.end() && !known->second->isDeaf()) return known->second;

  if (++lastClient_ == settings_.node) ++lastClient_;
  const int serviceId = signatureFor(lastClient_, settings_);
  const auto session = std::make_shared<ClientSession>(lastClient_, request.priority, serviceId);
  sessions_[session->signalToken()] = session;
  if (request.body.signal_tocken().empty()) return session;

  // The client comes from a session that is forgotten, and takes itself to be in a room.
  room_pdu::RejoinRoomMsg rejoin;
  rejoin.set_room_id("");
  session->send(makePdu(room_pdu::REJOIN_ROOM_MSG, rejoin));
  return session;
}

void RoomServer::awaitReturn(const std::shared_ptr<ClientSession>& session) {
  loop_.after(settings_.grace, [this, client = std::weak_ptr(session), lost = session->disconnectedAt()] {
    const auto session = client.lock();
    if (!session || session->isConnected() || session->disconnectedAt() != lost) return;
    if (session->room) session->room->onLost(*session);
    sessions_.erase(session->signalToken());
  });
}

room_pdu::Packet RoomServer::openReply(int result, const std::string& signalToken) const {
  room_pdu::OpenRep reply;
  reply.set_id(room_pdu::OPEN_REP);
  reply.set_result(result);
  reply.set_description(result ? "refused" : "");
  reply.set_signal_tocken(signalToken);
  reply.set_ping_timeout(settings_.pingTimeout.count());
  reply.set_ping_interval(settings_.pingInterval.count());
  reply.set_version("wylservice");
  return unnumbered(makePdu(room_pdu::OPEN_REP, reply));
}

}  // namespace wyltest
