#include "wyl/wylbase/signalchannal/websocketthread.h"

#include <fcntl.h>
#include <openssl/ssl.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <string_view>

#include "rtc_base/ip_address.h"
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

/// libwebsockets takes no connections that others have made. So it connects to this socket of our own, and before it
/// says a word its end is replaced.
class Doorstep {
 public:
  Doorstep() {
    sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
    auto* const generic = reinterpret_cast<sockaddr*>(&address);
    // The system chooses a name, which begins with a NUL.
    if (bind(listening_, generic, sizeof(address.sun_family)) != 0) WYL_LOG(ERROR) << "no socket for libwebsockets";
    listen(listening_, SOMAXCONN);
    socklen_t size = sizeof(address);
    getsockname(listening_, generic, &size);
    address_ = "+@" + std::string(address.sun_path + 1, size - sizeof(address.sun_family) - 1);
  }
  ~Doorstep() { close(listening_); }

  /// In the words of libwebsockets.
  const char* address() const { return address_.c_str(); }

  /// The one that the next client gets.
  void put(int connection) { connection_ = connection; }
  void handOver(int client) {
    dup3(connection_, client, O_CLOEXEC);
    for (int other = 0; other >= 0;) {
      other = accept4(listening_, nullptr, nullptr, SOCK_CLOEXEC);
      if (other >= 0) close(other);
    }
  }

 private:
  const int listening_ = socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  std::string address_;
  int connection_ = -1;
};

/// A negative answer ends the connection.
int onEvent(lws* socket, lws_callback_reasons reason, void* user, void* data, size_t length) {
  switch (reason) {
    case LWS_CALLBACK_WSI_CREATE:  // Connected.
      static_cast<Doorstep*>(lws_context_user(lws_get_context(socket)))->handOver(lws_get_socket_fd(socket));
      return 0;
    case LWS_CALLBACK_CLIENT_APPEND_HANDSHAKE_HEADER:
      return addUserAgent(socket, static_cast<unsigned char**>(data), length);
    case LWS_CALLBACK_OPENSSL_LOAD_EXTRA_CLIENT_VERIFY_CERTS:  // The context for TLS is ready.
      SSL_CTX_set_info_callback(static_cast<SSL_CTX*>(user), &dropAddressAsName);
      return 0;
    case LWS_CALLBACK_CLIENT_CONNECTION_ERROR:
    case LWS_CALLBACK_CLIENT_ESTABLISHED:
    case LWS_CALLBACK_CLIENT_RECEIVE:
    case LWS_CALLBACK_CLIENT_WRITEABLE:
    case LWS_CALLBACK_CLIENT_CLOSED:
    case LWS_CALLBACK_WSI_DESTROY:
      return user ? static_cast<WebSocketThread::Client*>(user)->onEvent(reason, data, length) : 0;
    default:
      return 0;  // `user` is something else for many of these.
  }
}

const lws_protocols kProtocols[] = {{"websocket_sdk", &onEvent, 0, 0, 0, nullptr, 0}, {}};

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
    info.user = &doorstep_;

    struct sigaction before;
    sigaction(SIGPIPE, nullptr, &before);
    context_ = lws_create_context(&info);
    sigaction(SIGPIPE, &before, nullptr);
  }
  ~Loop() override { lws_context_destroy(context_); }

  lws_context* context() { return context_; }
  Doorstep& doorstep() { return doorstep_; }

  bool Wait(webrtc::TimeDelta longest, bool) override {
    constexpr auto kNothing = [](lws_sorted_usec_list_t*) {};
    if (longest != kForever) lws_sul_schedule(context_, 0, &end_, kNothing, longest.us());
    lws_service(context_, longest.IsZero() ? -1 : 0);
    return true;
  }
  void WakeUp() override { lws_cancel_service(context_); }
  rtc::Socket* CreateSocket(int, int) override { return nullptr; }

 private:
  Doorstep doorstep_;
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

lws* WebSocketThread::connect(const Target& target, int connection, Client* client) {
  const std::string origin = target.host + "/" + std::to_string(target.port);
  loop_->doorstep().put(connection);

  lws_client_connect_info info{};
  info.context = loop_->context();
  info.vhost = hostFor(target.secure);
  info.address = loop_->doorstep().address();
  info.port = target.port;
  info.ssl_connection = (target.secure ? LCCSCF_USE_SSL : 0) | LCCSCF_HTTP_NO_FOLLOW_REDIRECT;
  info.path = target.path.empty() ? "/" : target.path.c_str();
  info.host = target.host.c_str();
  info.origin = origin.c_str();
  info.protocol = kProtocols[0].name;
  info.alpn = "http/1.1";
  info.ietf_version_or_minus_one = -1;
  info.userdata = client;
  return lws_client_connect_via_info(&info);
}

/// To set up TLS takes 20 ms, since it reads the system's roots.
lws_vhost* WebSocketThread::hostFor(bool secure) {
  lws_vhost*& host = hosts_[secure];
  if (host) return host;
  lws_context_creation_info info{};
  info.port = CONTEXT_PORT_NO_LISTEN;
  info.options = secure ? LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT : 0;
  info.protocols = kProtocols;
  info.http_proxy_address = "0.0.0.0:0";  // None. Without this it would take the proxy of the environment.
  info.ssl_client_options_set = SSL_OP_NO_TLSv1 | SSL_OP_NO_TLSv1_1;
  return host = lws_create_vhost(loop_->context(), &info);
}

}  // namespace rtcbase
