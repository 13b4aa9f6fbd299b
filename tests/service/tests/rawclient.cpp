#include "tests/service/tests/rawclient.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <sys/time.h>

#include <array>
#include <cerrno>
#include <system_error>

namespace wyltest {
namespace {

/// Of the media server: one for UDP, one for TCP.
constexpr int kCandidateCount = 2;

}  // namespace

RawClient::RawClient(int port) : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  const timeval patience = {.tv_sec = 10, .tv_usec = 0};
  setsockopt(socket_.get(), SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof(patience));
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (connect(socket_.get(), reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) {
    throw std::system_error(errno, std::generic_category(), "connect");
  }
}

void RawClient::send(const std::string& bytes) {
  if (::send(socket_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) != static_cast<ssize_t>(bytes.size())) {
    throw std::system_error(errno, std::generic_category(), "send");
  }
}

std::string RawClient::read(size_t count) {
  while (received_.size() - used_ < count) {
    if (!readMore()) throw std::runtime_error("the service closed the connection");
  }
  used_ += count;
  return received_.substr(used_ - count, count);
}

std::string RawClient::readAll() {
  while (readMore()) {
  }
  return std::exchange(received_, {});
}

bool RawClient::hasMore() const {
  char byte;
  return used_ < received_.size() || recv(socket_.get(), &byte, 1, MSG_PEEK | MSG_DONTWAIT) > 0;
}

bool RawClient::readMore() {
  received_.erase(0, std::exchange(used_, 0));
  std::array<char, 65536> buffer;
  const ssize_t count = recv(socket_.get(), buffer.data(), buffer.size(), 0);
  if (count < 0 && errno != ECONNRESET) throw std::system_error(errno, std::generic_category(), "receive");
  if (count <= 0) return false;
  received_.append(buffer.data(), count);
  return true;
}

void RawSignalClient::askToOpen(const std::string& accessToken, const std::string& signalToken, int32_t lastReceived) {
  room_pdu::OpenReq request;
  request.set_id(room_pdu::OPEN_REQ);
  request.set_access_tocken(accessToken);
  request.set_signal_tocken(signalToken);
  room_pdu::Packet pdu = makePdu(room_pdu::OPEN_REQ, request);
  pdu.set_priority(lastReceived);
  sendFrame("Xjorvwyl\x02\x01" + pdu.SerializeAsString());
}

room_pdu::OpenRep RawSignalClient::openReply() { return receive<room_pdu::OpenRep>(room_pdu::OPEN_REP); }

void RawSignalClient::askToJoin(const std::string& accessToken, const std::string& roomId, const std::string& userId,
                                const std::string& password) {
  room_pdu::InviteRoomReq1 request;
  request.set_id(0);
  request.set_room_id(roomId);
  request.set_version("");
  request.set_access_tocken(accessToken);
  request.set_user_id(userId);
  request.set_user_name(userId);
  request.set_password(password);
  send(makePdu(room_pdu::INVITE_ROOM_REQ1, request));
}

room_pdu::InviteRoomRep1 RawSignalClient::joinReply() {
  const auto reply = receive<room_pdu::InviteRoomRep1>(room_pdu::INVITE_ROOM_REP1);
  for (int i = 0; i < kCandidateCount && reply.result() == 0; ++i) {
    mediaCandidates_.push_back(receive<room_pdu::CandidateMsg1>(room_pdu::CANDIDATE_MSG1).candidate());
  }
  return reply;
}

void RawSignalClient::ping(int32_t lastReceived) {
  room_pdu::Packet pdu = makePdu(room_pdu::PING);
  pdu.set_priority(lastReceived);
  sendFrame(pdu.SerializeAsString());
}

void RawSignalClient::send(room_pdu::Packet pdu) {
  pdu.set_priority(0);
  sendFrame(pdu.SerializeAsString());
}

room_pdu::Packet RawSignalClient::receive() {
  const std::string length = connection_.read(2);
  const std::string frame =
      connection_.read(static_cast<unsigned char>(length[0]) * 256 + static_cast<unsigned char>(length[1]));
  room_pdu::Packet pdu;
  if (!pdu.ParseFromString(frame)) throw std::runtime_error("a frame holds no complete PDU");
  return pdu;
}

void RawSignalClient::sendFrame(const std::string& frame) {
  const std::string length = {static_cast<char>(frame.size() / 256), static_cast<char>(frame.size() % 256)};
  connection_.send(length + frame);
}

}  // namespace wyltest
