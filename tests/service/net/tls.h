#ifndef TESTS_SERVICE_NET_TLS_H_
#define TESTS_SERVICE_NET_TLS_H_

#include <openssl/ssl.h>

#include <memory>
#include <string>
#include <string_view>

namespace wyltest {

/// The server's end of a TLS connection, between what the network carries and what the client says.
class Tls {
 public:
  explicit Tls(SSL_CTX* context);

  /// Takes bytes from the network and appends to `plain` what they say. False when the client ended TLS or broke it.
  bool receive(std::string_view bytes, std::string* plain);
  void send(std::string_view plain);

  /// What has to go to the network.
  std::string takeOutgoing();

 private:
  const std::unique_ptr<SSL, decltype(&SSL_free)> tls_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_TLS_H_
