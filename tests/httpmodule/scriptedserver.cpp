#include "tests/httpmodule/scriptedserver.h"

#include <arpa/inet.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "tests/support/lostway.h"

namespace wyltest {

/// A connection with or without TLS.
class ScriptedServer::Stream {
 public:
  Stream(int socket, SSL_CTX* tls) : socket_(socket) {
    if (!tls) return;
    ssl_.reset(SSL_new(tls));
    SSL_set_fd(ssl_.get(), socket);
    isOpen_ = SSL_accept(ssl_.get()) == 1;
  }
  Stream(Stream&&) = default;
  ~Stream() {
    if (ssl_ && isOpen_) SSL_shutdown(ssl_.get());
  }

  /// Empty when the client has gone.
  std::string readRequest() {
    while (isOpen_) {
      const size_t head = buffer_.find("\r\n\r\n");
      if (head != std::string::npos && buffer_.size() >= head + 4 + contentLength()) {
        const size_t size = head + 4 + contentLength();
        std::string request = buffer_.substr(0, size);
        buffer_.erase(0, size);
        return request;
      }
      char bytes[4096];
      const long size = ssl_ ? SSL_read(ssl_.get(), bytes, sizeof(bytes)) : recv(socket_, bytes, sizeof(bytes), 0);
      isOpen_ = size > 0;
      if (isOpen_) buffer_.append(bytes, size);
    }
    return "";
  }

  /// False when the client has gone.
  bool write(const std::string& text) {
    if (text.empty()) return true;
    const auto size = static_cast<int>(text.size());
    return (ssl_ ? SSL_write(ssl_.get(), text.data(), size) : ::send(socket_, text.data(), size, MSG_NOSIGNAL)) > 0;
  }

  int socket() const { return socket_; }

 private:
  size_t contentLength() const {
    constexpr std::string_view kName = "Content-Length: ";
    const size_t header = buffer_.find(kName);
    return header == std::string::npos ? 0 : std::strtoul(&buffer_[header + kName.size()], nullptr, 10);
  }

  const int socket_;
  std::unique_ptr<SSL, Freed<SSL, SSL_free>> ssl_;
  bool isOpen_ = true;
  std::string buffer_;
};

ScriptedServer::ScriptedServer(std::vector<Connection> script, TlsContext tls)
    : script_(std::move(script)), tls_(std::move(tls)), listening_(socket(AF_INET, SOCK_STREAM, 0)) {
  const int smallBuffer = 4096;  // Clients with much to say have to wait.
  setsockopt(listening_, SOL_SOCKET, SO_RCVBUF, &smallBuffer, sizeof(smallBuffer));
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof(address);
  if (bind(listening_, reinterpret_cast<sockaddr*>(&address), size) != 0) std::abort();
  getsockname(listening_, reinterpret_cast<sockaddr*>(&address), &size);
  port_ = ntohs(address.sin_port);
  ::listen(listening_, 16);
  accepting_ = std::thread([this] { listen(); });
}

ScriptedServer::~ScriptedServer() {
  shutdown(listening_, SHUT_RDWR);
  accepting_.join();
  close(listening_);
  for (const int socket : sockets_) shutdown(socket, SHUT_RDWR);
  for (std::thread& thread : serving_) thread.join();
  for (const int socket : sockets_) close(socket);
}

std::vector<std::string> ScriptedServer::requests() const {
  webrtc::MutexLock lock(&lock_);
  return requests_;
}

void ScriptedServer::listen() {
  for (size_t number = 0;; ++number) {
    const int socket = accept(listening_, nullptr, nullptr);
    if (socket < 0) return;
    sockets_.push_back(socket);
    serving_.emplace_back([this, socket, number] { serve(socket, script_[std::min(number, script_.size() - 1)]); });
  }
}

void ScriptedServer::serve(int socket, const Connection& connection) {
  sigset_t brokenPipe;
  sigemptyset(&brokenPipe);
  sigaddset(&brokenPipe, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &brokenPipe, nullptr);  // Here only: the kit has to take care of itself.

  answer(Stream(socket, tls_.get()), connection);
  shutdown(socket, SHUT_RDWR);
}

void ScriptedServer::answer(Stream stream, const Connection& connection) {
  for (size_t number = 0;; ++number) {
    const std::string request = stream.readRequest();
    if (request.empty()) return left.happened();
    {
      webrtc::MutexLock lock(&lock_);
      requests_.push_back(request);
    }
    received.happened();
    if (connection.empty()) continue;
    const Reply& reply = connection[std::min(number, connection.size() - 1)];
    if (reply.isLast) loseWayTo(stream.socket());
    while (stream.write(reply.text) && reply.isEndless) {
    }
    if (reply.thenCloses) return;
  }
}

std::string ok(const std::string& body) {
  return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

}  // namespace wyltest
