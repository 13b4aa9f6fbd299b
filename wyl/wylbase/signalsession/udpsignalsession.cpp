#include "wyl/wylbase/signalsession/udpsignalsession.h"

#include <utility>

#include "rtc_base/time_utils.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

constexpr int kStep = 1;  // Timer.

/// What a server sends that does not know the connection.
bool asksForNewConnection(std::string_view pdu) { return pdu.size() >= 5 && pdu[3] == 1 && pdu[4] == 2; }

}  // namespace

int UDPSignalSession::Connect(const std::string& addr, int port) {
  WYL_LOG_OF(this, INFO) << "serverAddr=" << addr << ", port=" << port;
  if (addr.empty() || port <= 0 || port > UINT16_MAX) {
    WYL_LOG_OF(this, ERROR) << "ServerAddr is empty or invalid port.";
    return WYL_Error_Invalid_Arg;
  }
  server_.host = addr;
  server_.port = port;
  attempts_ = 0;
  startAttempt();
  return WYL_Success;
}

std::vector<std::string> UDPSignalSession::DisConnect() {
  transport_.reset();
  tasks_.cancelAll();
  state_ = SignalState::closed;
  unconfirmed_.begin(nullptr);
  return unconfirmed_.takeLost();
}

int UDPSignalSession::Send(const std::string& pdu) {
  if (pdu.empty() || pdu.size() > kLongestPdu) return WYL_Error_Invalid_Arg;
  if (state_ != SignalState::open || unconfirmed_.bytes() + pdu.size() > kMostUnconfirmed) {
    return WYL_Error_Network_Failure;
  }
  unconfirmed_.onPdu(pdu);
  transport_->send({pdu});
  return WYL_Success;
}

void UDPSignalSession::startAttempt() {
  transport_.reset(new rtcbase::UDPSignalTransport(*this));
  transport_->connect(server_, {});
}

void UDPSignalSession::onConnected(const rtc::SocketAddress&, const rtc::SocketAddress&) {
  unconfirmed_.begin(transport_->delivered());
  std::vector<std::string> lost = unconfirmed_.takeLost();
  transport_->send(lost);
  for (std::string& pdu : lost) unconfirmed_.onPdu(std::move(pdu));
  KeepLiving();
  tell(SignalState::open);
}

void UDPSignalSession::KeepLiving() {
  unconfirmed_.onDelivered();
  if (rtc::TimeMillis() - transport_->lastReceived() >= ping_.timeout) {
    WYL_LOG_OF(this, INFO) << "UDPSignalChannel Timeout";
    return reconnectAfter(0);
  }
  room_pdu::Packet ping;
  ping.set_type(room_pdu::PING);
  unconfirmed_.onOther();
  transport_->send({toBytes(ping)});
  tasks_.postDelayed(kStep, rtc::Thread::Current(), webrtc::TimeDelta::Millis(ping_.interval),
                     [this] { KeepLiving(); });
}

void UDPSignalSession::onReceived(std::string_view body) {
  attempts_ = 0;
  const auto packet = parsePacket(body);
  if (packet && packet->type() == room_pdu::PONG) return;
  if (packet && packet->type() == room_pdu::OPEN_REP) return HandleOpenResponse(packet->body());
  if (asksForNewConnection(body)) return reconnectAfter(pause_);
  listener_.OnReceive(body);
}

/// The session asks for none, but a server may send one.
void UDPSignalSession::HandleOpenResponse(const std::string& body) {
  room_pdu::OpenRep reply;
  if (!parseBody(body, &reply)) return;
  if (reply.result() == 0) return ping_.take(reply);
  WYL_LOG_OF(this, ERROR) << "Open signal channel failed. err = " << reply.result()
                          << ", errmsg = " << reply.description();
  transport_.reset();
  tasks_.cancelAll();
  tell(SignalState::closed, reply.result());
}

void UDPSignalSession::reconnectAfter(int ms) {
  transport_.reset();
  tasks_.cancel(kStep);
  tasks_.postDelayed(kStep, rtc::Thread::Current(), webrtc::TimeDelta::Millis(ms), [this] { tryAgain(); });
  tell(SignalState::reconnecting);
}

void UDPSignalSession::tryAgain() {
  if (reconnectMaxTimes_ > 0 && attempts_ >= reconnectMaxTimes_) return tell(SignalState::closed);
  ++attempts_;
  startAttempt();
}

void UDPSignalSession::tell(SignalState state, int err) {
  if (std::exchange(state_, state) != state) listener_.OnStateChange(state, err);
}

}  // namespace rtcimp
