#include "wyl/httpmodule/httpexchange.h"

#include <algorithm>
#include <utility>

#include "rtc_base/http_common.h"
#include "rtc_base/strings/string_builder.h"
#include "rtc_base/thread.h"
#include "wyl/log/log.h"
#include "wyl/wylbase/socket/proxysetting.h"

namespace rtcbase {
namespace {

using webrtc::TimeDelta;

enum Timer { kTimeOut, kSlowLookUp, kRelaunch };

constexpr int kMostLookUpsAgain = 3;
constexpr int64_t kQuickFailure = 989;
constexpr TimeDelta kPause = TimeDelta::Millis(450);

/// Many proxies let tunnels through to port 443 only.
bool isReadByProxy(const HttpRequest& request, const rtc::ProxyInfo& proxy) {
  return !request.secure && (proxy.type == rtc::PROXY_HTTPS || proxy.type == rtc::PROXY_UNKNOWN);
}

}  // namespace

HttpExchange::HttpExchange(HttpRequest request, IdleConnections& idle, Done done)
    : request_(std::move(request)),
      idle_(idle),
      done_(std::move(done)),
      proxy_(GetProxy()),
      isForProxy_(isReadByProxy(request_, proxy_)),
      connector_(request_.userAgent) {}

HttpExchange::~HttpExchange() {
  if (done_) WYL_LOG_OF(this, INFO) << "HttpRequest cancelled";
}

void HttpExchange::start() {
  if (!request_.isSendable()) return giveUp(protocol);
  WYL_LOG_OF(this, INFO) << "proxy:" << isForProxy_ << ",type:" << rtc::ProxyToString(proxy_.type)
                         << " req:" << request_.host << request_.path.substr(0, request_.path.find('?'));
  timers_.postDelayed(kTimeOut, rtc::Thread::Current(), TimeDelta::Millis(std::max(request_.timeout, 0)),
                      [this] { onTimeOut(); });
  launch();
}

void HttpExchange::launch() {
  launched_ = rtc::TimeMillis();
  isSecondTry_ = false;
  connect();
}

void HttpExchange::connect() {
  reader_ = HttpReplyReader(request_.verb == HttpRequest::Verb::HEAD);
  text_ = request_.toText(isForProxy_);
  sent_ = 0;

  // A server that closes an idle connection leaves open whether it has seen the request.
  if (request_.verb != HttpRequest::Verb::POST && !isSecondTry_) {
    if (auto socket = idle_.take(connectionName())) return onConnected(std::move(socket));
  }
  connector_.connect(peer(), isForProxy_ ? rtc::ProxyInfo() : proxy_,
                     [this](std::unique_ptr<rtc::Socket> socket, int /*error*/) { onConnected(std::move(socket)); });
  watchLookUp();
}

/// The server, or the proxy in its place.
Connector::Target HttpExchange::peer() const {
  if (isForProxy_) return {proxy_.address.hostname(), proxy_.address.port()};
  return {request_.host, request_.port, request_.secure};
}

/// Connections of the same name are as good as each other.
std::string HttpExchange::connectionName() const {
  const Connector::Target to = peer();
  rtc::StringBuilder name;
  name << to.host << ":" << to.port << (to.secure ? " TLS" : "");
  if (!isForProxy_) name << " " << proxy_.type << " " << proxy_.address.ToString() << " " << proxy_.username;
  return name.Release();
}

void HttpExchange::watchLookUp() {
  timers_.cancel(kSlowLookUp);
  timers_.postDelayed(kSlowLookUp, rtc::Thread::Current(), TimeDelta::Millis(std::max(request_.timeout, 0) / 3),
                      [this] { onSlowLookUp(); });
}

void HttpExchange::onSlowLookUp() {
  if (!connector_.isLookingUp() || lookUpsAgain_ == kMostLookUpsAgain) return;
  WYL_LOG_OF(this, INFO) << "HttpRequest dns timed out, retryTimes = " << ++lookUpsAgain_;
  connector_.lookUpAgain();
  watchLookUp();
}

void HttpExchange::onConnected(std::unique_ptr<rtc::Socket> socket) {
  if (!socket) return onFailure(connectFailed);
  connected_ = rtc::TimeMillis();
  socket_ = std::move(socket);
  socket_->SignalReadEvent.connect(this, &HttpExchange::onEvent);
  socket_->SignalWriteEvent.connect(this, &HttpExchange::onEvent);
  socket_->SignalCloseEvent.connect(this, &HttpExchange::onClosed);
  proceed(/*isClosed=*/false);
}

/// The socket must outlive its own calls, so what may end it comes later.
void HttpExchange::onEvent(rtc::Socket* /*socket*/) {
  events_.post(rtc::Thread::Current(), [this] { proceed(/*isClosed=*/false); });
}

void HttpExchange::onClosed(rtc::Socket* /*socket*/, int /*error*/) {
  events_.post(rtc::Thread::Current(), [this] { proceed(/*isClosed=*/true); });
}

/// A server may answer, and close, before it has read everything.
void HttpExchange::proceed(bool isClosed) {
  if (!send()) isClosed = true;
  if (!receive()) isClosed = true;
  if (isClosed) reader_.end();
  switch (reader_.state()) {
    case HttpReplyReader::State::reading:
      return;
    case HttpReplyReader::State::complete:
      return onReply();
    case HttpReplyReader::State::failed:
      return onFailure(isClosed ? disconnected : protocol);
  }
}

/// False when the connection is broken.
bool HttpExchange::send() {
  while (sent_ < text_.size()) {
    const int size = socket_->Send(&text_[sent_], text_.size() - sent_);
    if (size <= 0) return socket_->IsBlocking();
    sent_ += size;
    sentLast_ = rtc::TimeMillis();
  }
  return true;
}

bool HttpExchange::receive() {
  char bytes[16 * 1024];
  while (reader_.state() == HttpReplyReader::State::reading) {
    const int size = socket_->Recv(bytes, sizeof(bytes), nullptr);
    if (size <= 0) return socket_->IsBlocking();
    reader_.read({bytes, static_cast<size_t>(size)});
    receivedLast_ = rtc::TimeMillis();
  }
  return true;
}

std::unique_ptr<rtc::Socket> HttpExchange::disconnect() {
  events_.cancelAll();
  if (socket_) {
    socket_->SignalReadEvent.disconnect(this);
    socket_->SignalWriteEvent.disconnect(this);
    socket_->SignalCloseEvent.disconnect(this);
  }
  return std::move(socket_);
}

void HttpExchange::onReply() {
  const bool isReusable = reader_.isReusable() && sent_ == text_.size();
  std::unique_ptr<rtc::Socket> socket = disconnect();
  if (isReusable) idle_.keep(connectionName(), std::move(socket));

  if (reader_.reply().code == 407 && isForProxy_ && answerProxy()) return connect();
  finish("HttpRequest completed successfully. ");
}

/// The proxy has not passed the request on, so it can always be sent again.
bool HttpExchange::answerProxy() {
  if (std::exchange(isAuthorized_, true)) return false;
  for (const std::string& challenge : reader_.reply().proxyChallenges) {
    rtc::HttpAuthContext* context = nullptr;
    std::string answer, scheme;
    const rtc::HttpAuthResult result =
        rtc::HttpAuthenticate(challenge, proxy_.address, toText(request_.verb), request_.target(isForProxy_),
                              proxy_.username, proxy_.password, context, answer, scheme);
    delete context;
    if (result == rtc::HAR_RESPONSE) {
      request_.headers.set("Proxy-Authorization", answer);
      return true;
    }
    WYL_LOG_OF(this, INFO) << "Ignoring Proxy-Authenticate: " << scheme;
  }
  return false;
}

void HttpExchange::onFailure(Error error) {
  const bool isRepeatable = request_.verb != HttpRequest::Verb::POST || sent_ == 0;
  disconnect();
  if (isRepeatable && !reader_.hasBegun() && !std::exchange(isSecondTry_, true)) return connect();
  if (isRepeatable && rtc::TimeMillis() - started_ <= kQuickFailure) {
    return timers_.postDelayed(kRelaunch, rtc::Thread::Current(), kPause, [this] { launch(); });
  }
  giveUp(error);
}

void HttpExchange::onTimeOut() {
  reader_ = HttpReplyReader();
  finish("HttpRequest timed out ");
}

void HttpExchange::giveUp(Error error) { finish("HttpRequest completed with error: " + std::to_string(error) + " "); }

void HttpExchange::finish(const std::string& outcome) {
  WYL_LOG_OF(this, INFO) << outcome << timing();
  Done done = std::exchange(done_, nullptr);
  std::move(done)(reader_.takeReply());
}

/// What took how long, in milliseconds after the launch; -1 for what has not happened.
std::string HttpExchange::timing() const {
  const auto after = [this](int64_t time) { return time >= launched_ ? time - launched_ : -1; };
  rtc::StringBuilder text;
  text << "stats time: dns=" << after(connector_.lookedUpAt()) << ",conn=" << after(connected_)
       << ",read=" << after(receivedLast_) << ",send=" << after(sentLast_) << ",total=" << after(rtc::TimeMillis());
  return text.Release();
}

}  // namespace rtcbase
