#include "wyl/wylbase/socket/tlssocket.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <algorithm>

#include "rtc_base/async_socket.h"
#include "rtc_base/openssl_adapter.h"
#include "rtc_base/openssl_session_cache.h"
#include "rtc_base/socket_address.h"
#include "wyl/log/log.h"

namespace rtcbase {
namespace {

using Context = std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)>;

bool isAddress(const std::string& host) {
  rtc::IPAddress address;
  return rtc::IPFromString(host, &address);
}

/// Read once for the whole process: it takes 20 ms.
X509_STORE* systemRoots() {
  static X509_STORE* const roots = [] {
    X509_STORE* const store = X509_STORE_new();
    X509_STORE_set_default_paths(store);
    return store;
  }();
  return roots;
}

int onChecked(int isTrusted, X509_STORE_CTX* chain) {
  if (!isTrusted) {
    const int reason = X509_STORE_CTX_get_error(chain);
    WYL_LOG(WARNING) << "certificate refused: " << X509_verify_cert_error_string(reason);
  }
  return isTrusted;
}

/// OpenSSL itself checks chain and name during the handshake.
Context makeContext(const std::string& host) {
  Context context(SSL_CTX_new(TLS_client_method()), &SSL_CTX_free);
  if (!context) return context;
  SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION);
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, &onChecked);
  SSL_CTX_set1_cert_store(context.get(), systemRoots());

  X509_VERIFY_PARAM* const expected = SSL_CTX_get0_param(context.get());
  const bool isNamed = isAddress(host) ? X509_VERIFY_PARAM_set1_ip_asc(expected, host.c_str())
                                       : X509_VERIFY_PARAM_set1_host(expected, host.c_str(), 0);
  if (!isNamed) context.reset();
  return context;
}

struct Cache {
  explicit Cache(SSL_CTX* context) : cache(rtc::SSL_MODE_TLS, context) {}
  rtc::OpenSSLSessionCache cache;
};

/// The connection below TLS. OpenSSL judges its own calls by a list of errors that the whole thread shares: what others
/// have left there would break this connection.
class CleanSocket : public rtc::AsyncSocketAdapter {
 public:
  using AsyncSocketAdapter::AsyncSocketAdapter;

  int Send(const void* bytes, size_t size) override {
    ERR_clear_error();
    return AsyncSocketAdapter::Send(bytes, size);
  }
  int Recv(void* bytes, size_t size, int64_t* timestamp) override {
    ERR_clear_error();
    return AsyncSocketAdapter::Recv(bytes, size, timestamp);
  }
};

/// The engine's TLS adapter together with the context that it borrows, which has to go last.
class TlsSocket : private Cache, public rtc::AsyncSocketAdapter {
 public:
  TlsSocket(SSL_CTX* context, std::unique_ptr<rtc::Socket> socket)
      : Cache(context), AsyncSocketAdapter(new rtc::OpenSSLAdapter(new CleanSocket(socket.release()), &cache)) {
    adapter()->SetIgnoreBadCert(true);  // Its own check of the name knows no addresses; the context has done it.
  }

  /// The adapter keeps what the network does not take at once, and sends it twice when that is more than one TLS
  /// record.
  int Send(const void* bytes, size_t size) override {
    return AsyncSocketAdapter::Send(bytes, std::min<size_t>(size, SSL3_RT_MAX_PLAIN_LENGTH));
  }

  rtc::OpenSSLAdapter* adapter() { return static_cast<rtc::OpenSSLAdapter*>(GetSocket()); }
};

}  // namespace

std::unique_ptr<rtc::Socket> startTls(std::unique_ptr<rtc::Socket> socket, const std::string& host) {
  const Context context = makeContext(host);
  if (!context) return nullptr;
  auto tls = std::make_unique<TlsSocket>(context.get(), std::move(socket));
  const std::string serverName = isAddress(host) ? "" : host;  // Servers may refuse an address as their name.
  if (tls->adapter()->StartSSL(serverName) != 0) return nullptr;
  return tls;
}

}  // namespace rtcbase
