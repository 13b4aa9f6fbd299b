#include "wyl/room/signalsessions.h"

#include <utility>

#include "rtc_base/time_utils.h"
#include "wyl/resultcode.h"
#include "wyl/wylbase/socket/proxysetting.h"
#include "wyl/wylcommon/options/rtcoption.h"
#include "wyl/wylcommon/text/addresstext.h"
#include "wyl/wylcommon/values/networkgateway.h"
#include "wyl/wylcommon/values/version.h"

namespace rtcimp {
namespace {

using webrtc::TimeDelta;

constexpr int kStep = 1;  // The timer: one thing follows the other.

/// Who joins by then needs no help, and who leaves the last room often ends the engine, too.
constexpr TimeDelta kPause = TimeDelta::Millis(200);
constexpr TimeDelta kLifetime = TimeDelta::Seconds(60);

/// Milliseconds. A session that takes longer to open has lost packets, and a new one is quicker.
constexpr int64_t kOpening = 1000;

/// A server address may be given as the URL of a web page.
std::string StripHttpScheme(const std::string& address) {
  for (const std::string_view scheme : {"http://", "https://"}) {
    if (address.starts_with(scheme)) return address.substr(scheme.size());
  }
  return address;
}

}  // namespace

std::string SignalSessions::chooseAddress(RoomHost& host, const RoomOptions& options, const std::string& tcp,
                                          const std::string& webSocket, const std::string& silent) {
  const auto custom = options.get<std::string>(qelv::wyl::ro_custom_server_address);
  if (!custom.empty()) return StripHttpScheme(custom);
  // Tokens and passwords that went to the service in secret do not go to the room server in clear.
  const bool isSecret = host.restClient().isSecure() && webSocket.starts_with("wss:") && webSocket != silent;
  const bool preferWebSocket =
      options.isSet(qelv::wyl::ro_use_websocket) ? options.get<bool>(qelv::wyl::ro_use_websocket) : isSecret;
  return webSocket.empty() || (!preferWebSocket && !tcp.empty()) ? tcp : webSocket;
}

SignalSessions::Way SignalSessions::wayTo(const std::string& address) {
  const rtc::ProxyInfo proxy = rtcbase::GetProxy();
  Way way{.isWebSocket = IsWsUrl(address), .proxyType = proxy.type, .proxy = proxy.address};
  way.isWebSocket ? SplitWsUrl(address, way.host, way.path, way.port, way.isSecure)
                  : SplitUrl(address, way.host, way.path, way.port);
  NetworkGatewayImp::translate(way.host, way.port);
  return way;
}

bool SignalSessions::isReadyFor(const Server& server) const {
  if (!ready_ || !ready_->isUsable() || server.address != server_.address) return false;
  if (ready_->GetState() != SignalState::open && rtc::TimeMillis() - begunAt_ > kOpening) return false;
  const bool isSecretEnough = !server.key || server.key == server_.key;
  return isSecretEnough && server.accessToken == server_.accessToken && wayTo(server.address) == way_;
}

std::shared_ptr<SignalSession> SignalSessions::take(const Server& server, SignalSession::Listener& listener) {
  std::shared_ptr<SignalSession> session;
  if (isReadyFor(server)) {
    session = std::exchange(ready_, nullptr);
    session->RemoveListener(this);
    session->AddListener(&listener);
  }
  clear();
  return session;
}

bool SignalSessions::open(const Server& server, SignalSession::Listener& listener,
                          std::shared_ptr<SignalSession>& session) {
  const Way way = wayTo(server.address);
  session = SignalSession::Create({
      .accessToken = server.accessToken,
      .isCluster = host_.serverConfig().isCluster,
      .version = GetSdkVersionString(),
      .autoDetectProxy = RTCOption::Instance()->get<bool>(qelv::wyl::eo_reserved_9),
      .transport = way.isWebSocket ? SignalSession::Transport::webSocket : SignalSession::Transport::tcp,
  });
  session->AddListener(&listener);
  session->SetWssLink(way.path, way.isSecure);
  if (server.key) session->SetKey(*server.key);
  const std::shared_ptr<SignalSession> opened = session;  // The listener may let it go.
  if (opened->Connect(way.host, way.port) != WYL_Success) return false;
  // This takes a while the first time, and the connection is being made meanwhile.
  opened->SetCodecMap(host_.answerTemplate().videoCodecs);
  return true;
}

void SignalSessions::openAnother(const RoomOptions& options, std::function<void()> whenOpen) {
  clear();
  whenOpen_ = std::move(whenOpen);
  openAhead(options);
}

void SignalSessions::prepare(const RoomOptions& options) {
  if (isBehind_) return;
  if (ready_) return keep();
  clear();
  tasks_.postDelayed(kStep, rtc::Thread::Current(), kPause, [this, options] { askForServer(options); });
}

void SignalSessions::keep() {
  tasks_.cancel(kStep);
  tasks_.postDelayed(kStep, rtc::Thread::Current(), kLifetime, [this] { clear(); });
}

void SignalSessions::clear() {
  tasks_.cancelAll();
  question_.reset();
  whenOpen_ = nullptr;
  if (const auto session = std::exchange(ready_, nullptr)) {
    session->RemoveListener(this);
    session->DisConnect();
  }
}

void SignalSessions::askForServer(const RoomOptions& options) {
  if (host_.serverConfig().isFresh()) return openAhead(options);
  if (host_.serverConfig().isCluster) return;
  question_ = host_.getMcuConfigFromServer(/*roomId=*/"", [this, options](int result) {
    const RestFulClient::Call answered = std::move(question_);
    if (result == WYL_Success) openAhead(options);
  });
}

void SignalSessions::openAhead(const RoomOptions& options) {
  const ServerConfig& config = host_.serverConfig();
  const std::string address = chooseAddress(host_, options, config.roomServerAddress, config.webSocketAddress);
  if (config.isCluster || address.empty()) return;
  server_ = {address, host_.restClient().getToken()};
  if (!config.signalKey.empty()) server_.key = config.signalKey;  // The next room may ask for it.
  if (server_ == refusing_) return;
  way_ = wayTo(address);
  begunAt_ = rtc::TimeMillis();
  open(server_, *this, ready_) ? keep() : clear();
}

void SignalSessions::OnStateChange(SignalSession* /*session*/, SignalState state, int err) {
  if (err != 0) refusing_ = server_;
  if (state != SignalState::open) return clear();
  if (const auto whenOpen = std::exchange(whenOpen_, nullptr)) whenOpen();
}

}  // namespace rtcimp
