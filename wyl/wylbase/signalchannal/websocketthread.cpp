#include "wyl/wylbase/signalchannal/websocketthread.h"

#include <openssl/ssl.h>
#include <signal.h>

#include <string_view>

#include "rtc_base/socket_server.h"
#include "wyl/global/globalmanager.h"
#include "wyl/log/log.h"

namespace rtcbase {
namespace {

constexpr int kMostConnections = 8192;

int addUserAgent(lws* socket, unsigned char** headers, size_t room) {
  constexpr std::string_view kAgent = "jorvsdk";
  return lws_add_http_header_by_token(socket, WSI_TOKEN_HTTP_USER_AGENT,
                                      reinterpret_cast<const unsigned char*>(kAgent.data()), kAgent.size(), headers,
                                      *headers + room)
             ? -1
             : 0;
}

/// libwebsockets names the server to itself even where the URL has only an address, which strict servers refuse.
void dropAddressAsName(const SSL* connection, int event, int) {
  const char* const name = SSL_get_servername(connection, TLSEXT_NAMETYPE_host_name);
  rtc::IPAddress address;
  if (event == SSL_CB_HANDSHAKE_START && name && rtc::IPFromString(name, &address)) {
    SSL_set_tlsext_host_name(const_cast<SSL*>(connection), nullptr);
  }
}

/// A negative answer ends the connection.
int onEvent(lws* socket, lws_callback_reasons reason, void* user, void* data, size_t length) {
  switch (reason) {
    case LWS_CALLBACK_CLIENT_APPEND_HANDSHAKE_HEADER:
      return addUserAgent(socket, static_cast<unsigned char**>(data), length);
    case LWS_CALLBACK_OPENSSL_LOAD_EXTRA_CLIENT_VERIFY_CERTS:  // The context for TLS is ready.
      SSL_CTX_set_info_callback(static_cast<SSL_CTX*>(user), &dropAddressAsName);
      return 0;
    case LWS_CALLBACK_CLIENT_CONNECTION_ERROR:
    case LWS_CALLBACK_CLIENT_ESTABLISHED:
    case LWS_CALLBACK_CLIENT_RECEIVE:
    case LWS_CALLBACK_CLIENT_WRITEABLE:
    case LWS_CALLBACK_WSI_DESTROY:
      return user ? static_cast<WebSocketThread::Client*>(user)->onEvent(reason, data, length) : 0;
    default:
      return 0;  // `user` is something else for many of these.
  }
}

const lws_protocols kProtocols[] = {{"websocket_sdk", &onEvent, 0, 0, 0, nullptr, 0}, {}};

/// As libwebsockets reads it. Without a text it would take the proxy of the environment.
std::string textOf(const rtc::ProxyInfo& proxy) {
  if (proxy.type == rtc::PROXY_NONE) return "0.0.0.0:0";
  const std::string address = rtc::SocketAddress(proxy.address.ipaddr(), proxy.address.port()).ToString();
  if (proxy.username.empty()) return address;
  std::string password(proxy.password.GetLength(), '\0');
  proxy.password.CopyTo(password.data(), /*nullterminate=*/false);
  return proxy.username + ":" + password + "@" + address;
}

void logLine(int, const char* line) {
  const std::string_view text(line);
  WYL_LOG(WARNING) << text.substr(0, text.find('\n'));
}

}  // namespace

/// What a thread does while it has no tasks.
class WebSocketThread::Loop : public rtc::SocketServer {
 public:
  Loop() {
    lws_set_log_level(LLL_ERR | LLL_WARN, &logLine);
    lws_context_creation_info info{};
    info.port = CONTEXT_PORT_NO_LISTEN;
    info.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT | LWS_SERVER_OPTION_EXPLICIT_VHOSTS;
    info.fd_limit_per_thread = kMostConnections;

    struct sigaction before;
    sigaction(SIGPIPE, nullptr, &before);
    context_ = lws_create_context(&info);
    sigaction(SIGPIPE, &before, nullptr);
  }
  ~Loop() override { lws_context_destroy(context_); }

  lws_context* context() { return context_; }

  bool Wait(webrtc::TimeDelta longest, bool) override {
    constexpr auto kNothing = [](lws_sorted_usec_list_t*) {};
    if (longest != kForever) lws_sul_schedule(context_, 0, &end_, kNothing, longest.us());
    lws_service(context_, longest.IsZero() ? -1 : 0);
    return true;
  }
  void WakeUp() override { lws_cancel_service(context_); }
  rtc::Socket* CreateSocket(int, int) override { return nullptr; }

 private:
  lws_context* context_;
  lws_sorted_usec_list_t end_{};
};

std::shared_ptr<WebSocketThread> WebSocketThread::Instance() {
  return rtcimp::GlobalManager::Instance().GetOrCreate<WebSocketThread>("WebSocketThread");
}

WebSocketThread::WebSocketThread() : loop_(new Loop), thread_(std::unique_ptr<rtc::SocketServer>(loop_)) {
  thread_.SetName("ws_channel thread", this);
  thread_.Start();
  post([] {
    sigset_t brokenPipe;
    sigemptyset(&brokenPipe);
    sigaddset(&brokenPipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);
  });
}

WebSocketThread::~WebSocketThread() { thread_.Stop(); }

lws* WebSocketThread::connect(const Target& target, Client* client) {
  const rtc::SocketAddress& server = target.server;
  const std::string address = server.IsUnresolvedIP() ? server.hostname() : server.ipaddr().ToString();
  const std::string host = server.HostAsURIString();
  const std::string origin = host + "/" + server.PortAsString();

  lws_client_connect_info info{};
  info.context = loop_->context();
  info.vhost = hostFor(target);
  info.address = address.c_str();
  info.port = server.port();
  info.ssl_connection = (target.secure ? LCCSCF_USE_SSL : 0) | LCCSCF_HTTP_NO_FOLLOW_REDIRECT;
  info.path = target.path.empty() ? "/" : target.path.c_str();
  info.host = host.c_str();
  info.origin = origin.c_str();
  info.protocol = kProtocols[0].name;
  info.alpn = "http/1.1";
  info.ietf_version_or_minus_one = -1;
  info.userdata = client;
  return lws_client_connect_via_info(&info);
}

/// libwebsockets has proxy and TLS per virtual host. To set up TLS takes 20 ms, since it reads the system's roots.
lws_vhost* WebSocketThread::hostFor(const Target& target) {
  const std::string proxy = textOf(target.proxy);
  lws_vhost*& host = hosts_[{proxy, target.secure}];
  if (host) return host;
  lws_context_creation_info info{};
  info.port = CONTEXT_PORT_NO_LISTEN;
  info.options = target.secure ? LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT : 0;
  info.protocols = kProtocols;
  info.http_proxy_address = proxy.c_str();
  info.ssl_client_options_set = SSL_OP_NO_TLSv1 | SSL_OP_NO_TLSv1_1;
  return host = lws_create_vhost(loop_->context(), &info);
}

}  // namespace rtcbase
