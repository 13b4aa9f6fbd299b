#include "tests/service/net/httpsproxy.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>

#include <utility>

#include "tests/service/net/http.h"

namespace wyltest {
namespace {

Descriptor connectTo(int port) {
  Descriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (connect(socket.get(), reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) return Descriptor();
  fcntl(socket.get(), F_SETFL, O_NONBLOCK);
  return socket;
}

}  // namespace

/// One of the two connections that the proxy joins.
class HttpsProxy::End : public Connection {
 public:
  explicit End(HttpsProxy& proxy) : proxy_(proxy) {}

 private:
  size_t onBytes(std::string_view bytes) override {
    if (!other_) return join(bytes);
    other_->send(bytes);
    return bytes.size();
  }
  void onClosed() override {
    if (const auto other = std::exchange(other_, nullptr)) other->close();
  }

  size_t join(std::string_view bytes) {
    HttpRequest request;
    const size_t used = readHttpRequest(bytes, &request);
    if (used == 0) return 0;
    proxy_.targets_.push_back(request.path);
    other_ = std::make_shared<End>(proxy_);
    other_->other_ = std::static_pointer_cast<End>(shared_from_this());
    const int port = std::stoi(request.path.substr(request.path.rfind(':') + 1));
    other_->start(proxy_.loop_, connectTo(port), nullptr, {}, [] {});
    send(httpReply(200, "", ""));
    return used;
  }

  HttpsProxy& proxy_;
  std::shared_ptr<End> other_;
};

HttpsProxy::HttpsProxy(EventLoop& loop)
    : Server(loop, {}, nullptr), port_(serve(0, nullptr, [this] { return std::make_shared<End>(*this); })) {}

std::vector<std::string> HttpsProxy::targets() const {
  std::vector<std::string> targets;
  loop_.run([&] { targets = targets_; });
  return targets;
}

}  // namespace wyltest
