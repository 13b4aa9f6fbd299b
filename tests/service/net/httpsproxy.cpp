/*
 * Joins two connections into a tunnel. The first request that an accepted `End` lets through names
 * a target; it then opens a second `End` to that port on the loopback address, and from there on
 * each passes its bytes to the other unread. The two own each other through `other_` until one
 * closes and takes the other along. Once a user is set, `knows` checks the Digest answer before
 * anything is joined.
 */
#include "tests/service/net/httpsproxy.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <openssl/evp.h>
#include <sys/socket.h>

#include <utility>

#include "tests/service/digest.h"
#include "tests/service/net/http.h"

namespace wyltest {
namespace {

Descriptor connectTo(int port) {
  Descriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  // The socket still blocks here, so the result is final. A non-blocking one would report an error
  // while still connecting.
  if (connect(socket.get(), reinterpret_cast<sockaddr*>(&address), sizeof(address)) != 0) return Descriptor();
  fcntl(socket.get(), F_SETFL, O_NONBLOCK);
  return socket;
}

std::string md5(const std::string& text) {
  unsigned char hash[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  EVP_Digest(text.data(), text.size(), hash, &size, EVP_md5(), nullptr);
  return hexadecimal({reinterpret_cast<const char*>(hash), size});
}

/// The value of one field, with or without quotes.
std::string fieldOf(const std::string& header, const std::string& name) {
  // The blank in front keeps "nonce" from being found within "cnonce". It and "=" are the 2
  // characters skipped below.
  const size_t start = header.find(" " + name + "=");
  if (start == std::string::npos) return "";
  const std::string value = header.substr(start + name.size() + 2);
  // Of `"h:1", nc=1` this takes h:1, up to the second quote; a value without quotes ends at the
  // comma or the end.
  return value.front() == '"' ? value.substr(1, value.find('"', 1) - 1) : value.substr(0, value.find(','));
}

}  // namespace

/// One of the two connections that the proxy joins.
class HttpsProxy::End : public Connection {
 public:
  explicit End(HttpsProxy& proxy) : proxy_(proxy) {}

 private:
  size_t onBytes(std::string_view bytes) override {
    // Until the ends are joined, the bytes are a request to the proxy itself.
    if (!other_) return join(bytes);
    other_->send(bytes);
    return bytes.size();
  }
  void onClosed() override {
    // Emptied first, which breaks the ring of shared pointers that would keep both ends alive.
    if (const auto other = std::exchange(other_, nullptr)) other->close();
  }

  size_t join(std::string_view bytes) {
    HttpRequest request;
    const size_t used = readHttpRequest(bytes, &request);
    if (used == 0) return 0;
    if (!proxy_.knows(request)) {
      send(httpReply(407,
                     "X-Why: " + std::string(5000, 'y') +
                         "\r\nProxy-Authenticate: Digest realm=\"here\", nonce=\"once\", qop=\"auth\"\r\n",
                     ""));
      closeWhenSent();
      return used;
    }
    proxy_.targets_.push_back(request.path);
    other_ = std::make_shared<End>(proxy_);
    // Has to precede `start`: otherwise the first bytes from the target would be taken for a
    // request.
    other_->other_ = std::static_pointer_cast<End>(shared_from_this());
    // What follows the last colon: "example.org:443" gives 443.
    const int port = std::stoi(request.path.substr(request.path.rfind(':') + 1));
    // This end is not among the server's `connections_`; `other_` keeps it alive.
    other_->start(proxy_.loop_, connectTo(port), nullptr, {}, [] {});
    send(httpReply(200, "", ""));
    return used;
  }

  HttpsProxy& proxy_;
  std::shared_ptr<End> other_;
};

// `port_` is declared last, so the other members exist when `serve` opens the port.
HttpsProxy::HttpsProxy(EventLoop& loop)
    : Server(loop, {}, nullptr), port_(serve(0, nullptr, [this] { return std::make_shared<End>(*this); })) {}

void HttpsProxy::askForPassword(const std::string& user, const std::string& password) {
  loop_.run([&] {
    user_ = user;
    password_ = password;
  });
}

bool HttpsProxy::knows(const HttpRequest& request) const {
  // Nobody is asked before `askForPassword` has set a user.
  if (user_.empty()) return true;
  const auto found = request.headers.find("proxy-authorization");
  if (found == request.headers.end()) return false;
  const std::string& answer = found->second;
  // "here" and "once" are the realm and the nonce of the 407 reply and must change together with
  // it.
  const std::string secret = md5(user_ + ":here:" + password_);
  const std::string what = md5(request.method + ":" + fieldOf(answer, "uri"));
  // The digest covers the target in its "uri", which must therefore be the one that is asked for.
  return answer.starts_with("Digest ") && fieldOf(answer, "uri") == request.path &&
         fieldOf(answer, "response") ==
             md5(secret + ":once:" + fieldOf(answer, "nc") + ":" + fieldOf(answer, "cnonce") + ":auth:" + what);
}

std::vector<std::string> HttpsProxy::targets() const {
  std::vector<std::string> targets;
  loop_.run([&] { targets = targets_; });
  return targets;
}

}  // namespace wyltest
