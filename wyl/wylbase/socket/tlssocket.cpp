#include "wyl/wylbase/socket/tlssocket.h"

#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include "rtc_base/async_socket.h"
#include "rtc_base/openssl_adapter.h"
#include "rtc_base/openssl_session_cache.h"
#include "rtc_base/socket_address.h"

namespace rtcbase {
namespace {

using Context = std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)>;

/// OpenSSL itself checks chain and name during the handshake.
Context makeContext(const std::string& host) {
  Context context(SSL_CTX_new(TLS_client_method()), &SSL_CTX_free);
  if (!context) return context;
  SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION);
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);

  X509_VERIFY_PARAM* const expected = SSL_CTX_get0_param(context.get());
  rtc::IPAddress address;
  const bool named = rtc::IPFromString(host, &address) ? X509_VERIFY_PARAM_set1_ip_asc(expected, host.c_str())
                                                       : X509_VERIFY_PARAM_set1_host(expected, host.c_str(), 0);
  if (!named || !SSL_CTX_set_default_verify_paths(context.get())) context.reset();
  return context;
}

struct Cache {
  explicit Cache(SSL_CTX* context) : cache(rtc::SSL_MODE_TLS, context) {}
  rtc::OpenSSLSessionCache cache;
};

/// The engine's TLS adapter together with the context that it borrows, which has to go last.
class TlsSocket : private Cache, public rtc::AsyncSocketAdapter {
 public:
  TlsSocket(SSL_CTX* context, std::unique_ptr<rtc::Socket> socket)
      : Cache(context), AsyncSocketAdapter(new rtc::OpenSSLAdapter(socket.release(), &cache)) {
    adapter()->SetIgnoreBadCert(true);  // Its own check of the name knows no addresses; the context has done it.
  }
  rtc::OpenSSLAdapter* adapter() { return static_cast<rtc::OpenSSLAdapter*>(GetSocket()); }
};

}  // namespace

std::unique_ptr<rtc::Socket> startTls(std::unique_ptr<rtc::Socket> socket, const std::string& host) {
  const Context context = makeContext(host);
  if (!context) return nullptr;
  auto tls = std::make_unique<TlsSocket>(context.get(), std::move(socket));
  if (tls->adapter()->StartSSL(host) != 0) return nullptr;
  return tls;
}

}  // namespace rtcbase
