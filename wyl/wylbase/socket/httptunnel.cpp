#include "wyl/wylbase/socket/httptunnel.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "absl/strings/match.h"
#include "rtc_base/http_common.h"
#include "wyl/log/log.h"

namespace rtcbase {
namespace {

constexpr size_t kLongestHead = 64 * 1024;
const std::string kChallenge = "Proxy-Authenticate:";

}  // namespace

std::string toHostAndPort(const rtc::SocketAddress& address) {
  return address.HostAsURIString() + ":" + std::to_string(address.port());
}

std::string answerProxy(const std::vector<std::string>& challenges, const rtc::ProxyInfo& proxy,
                        const std::string& method, const std::string& target) {
  for (const std::string& challenge : challenges) {
    rtc::HttpAuthContext* context = nullptr;
    std::string answer;
    std::string scheme;
    const rtc::HttpAuthResult result = rtc::HttpAuthenticate(challenge, proxy.address, method, target, proxy.username,
                                                             proxy.password, context, answer, scheme);
    delete context;
    if (result == rtc::HAR_RESPONSE) return answer;
    WYL_LOG(INFO) << "Ignoring Proxy-Authenticate: " << scheme;
  }
  return "";
}

HttpTunnel::HttpTunnel(std::unique_ptr<rtc::Socket> socket, std::string agent, const rtc::ProxyInfo& proxy,
                       Login& login)
    : BufferedReadAdapter(socket.release(), kLongestHead), agent_(std::move(agent)), proxy_(proxy), login_(login) {}

int HttpTunnel::Connect(const rtc::SocketAddress& server) {
  server_ = server;
  BufferInput(true);
  return BufferedReadAdapter::Connect(proxy_.address);
}

rtc::Socket::ConnState HttpTunnel::GetState() const {
  const ConnState state = BufferedReadAdapter::GetState();
  return state == CS_CONNECTED && !isOpen_ ? CS_CONNECTING : state;
}

void HttpTunnel::OnConnectEvent(rtc::Socket*) {
  const std::string server = toHostAndPort(server_);
  std::string request = "CONNECT " + server + " HTTP/1.0\r\nHost: " + server + "\r\nUser-Agent: " + agent_ +
                        "\r\nProxy-Connection: Keep-Alive\r\n";
  if (!login_.answer.empty()) request += "Proxy-Authorization: " + login_.answer + "\r\n";
  request += "\r\n";
  DirectSend(request.data(), request.size());  // The first bytes of a connection are always taken.
}

void HttpTunnel::ProcessInput(char* data, size_t* size) {
  constexpr std::string_view kEnd = "\r\n\r\n";
  constexpr std::string_view kStart = "HTTP/";
  const std::string_view received(data, *size);
  if (received.substr(0, kStart.size()) != kStart.substr(0, received.size())) return refuse(EPROTO);
  login_.isHttp = true;
  const size_t end = received.find(kEnd);
  if (end == std::string_view::npos) {
    if (*size >= kLongestHead) refuse(EMSGSIZE);
    return;
  }
  const std::string head(received.substr(0, end + 2));
  *size -= end + kEnd.size();
  std::memmove(data, data + end + kEnd.size(), *size);
  onReply(head);
}

void HttpTunnel::onReply(std::string_view head) {
  const std::string_view code = head.substr(std::min(head.find(' '), head.size() - 1) + 1, 3);
  if (code.starts_with('2')) {
    isOpen_ = true;
    BufferInput(false);
    return SignalConnectEvent(this);
  }
  if (code == "407") return onChallenged(head);
  WYL_LOG_OF(this, WARNING) << "the proxy does not connect: " << head.substr(0, head.find('\r'));
  refuse(ECONNREFUSED);
}

void HttpTunnel::onChallenged(std::string_view head) {
  std::vector<std::string> challenges;
  while (!head.empty()) {
    const size_t end = head.find("\r\n");
    const std::string line(head.substr(0, end));  // The media engine takes the blanks.
    if (absl::StartsWithIgnoreCase(line, kChallenge)) challenges.push_back(line.substr(kChallenge.size()));
    head.remove_prefix(end + 2);
  }
  if (!login_.answer.empty()) {
    WYL_LOG_OF(this, WARNING) << "the proxy refuses the user name or the password";
    return refuse(EACCES);
  }
  login_.answer = answerProxy(challenges, proxy_, "CONNECT", toHostAndPort(server_));
  login_.isAsked = !login_.answer.empty();
  refuse(EACCES);
}

void HttpTunnel::refuse(int error) {
  BufferInput(false);
  Close();
  SetError(error);
  SignalCloseEvent(this, error);
}

}  // namespace rtcbase
