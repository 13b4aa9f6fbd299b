#include "tests/wylbase/signalsession/client.h"

#include "wyl/wylcommon/text/addresstext.h"

namespace wyltest {

using rtcimp::SignalSession;

constexpr auto kAny = [](const auto&) { return true; };

Client::Client(SignalSession::Settings settings) : thread_(rtc::Thread::CreateWithSocketServer()) {
  thread_->Start();
  thread_->BlockingCall([&] {
    session_ = SignalSession::Create(std::move(settings));
    session_->AddListener(this);
  });
}

Client::~Client() {
  thread_->BlockingCall([this] { session_.reset(); });
}

int Client::connect(const std::string& address) {
  std::string host;
  std::string path;
  int port = 0;
  bool secure = false;
  rtcimp::IsWsUrl(address) ? rtcimp::SplitWsUrl(address, host, path, port, secure)
                           : rtcimp::SplitUrl(address, host, path, port);
  return with([&](SignalSession& session) {
    session.SetWssLink(path, secure);
    return session.Connect(host, port);
  });
}

int Client::send(const std::string& text, SignalSession::Pdu kind) {
  return session_->Send(rtcimp::packPacket(room_pdu::PUBLIC_TEXT_MSG, 0, 0, text), kind);
}

Client::Told Client::nextState() { return states_.next(kAny, "state"); }
std::string Client::nextText() { return texts_.next(kAny, "text"); }
std::vector<Client::Told> Client::states() const { return states_.all(kAny); }
std::vector<std::string> Client::texts() const { return texts_.all(kAny); }

void Client::OnStateChange(SignalSession*, rtcimp::SignalState state, int err) {
  states_.add({state, err});
  onState();
}

void Client::OnReceive(SignalSession*, const room_pdu::Packet& pdu) {
  texts_.add(pdu.body());
  onText();
}

}  // namespace wyltest
