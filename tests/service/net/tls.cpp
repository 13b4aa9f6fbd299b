/*
 * Speaks the server's side of TLS in memory, with no socket of its own. After `receive` as well as
 * `send`, `takeOutgoing` may have bytes for the client, since the handshake produces some too.
 */
#include "tests/service/net/tls.h"

#include <openssl/err.h>

#include <array>

namespace wyltest {

Tls::Tls(SSL_CTX* context) : tls_(SSL_new(context), &SSL_free) {
  // The `SSL` object owns both buffers from here on.
  SSL_set_bio(tls_.get(), BIO_new(BIO_s_mem()), BIO_new(BIO_s_mem()));
  SSL_set_accept_state(tls_.get());
}

bool Tls::receive(std::string_view bytes, std::string* plain) {
  BIO_write(SSL_get_rbio(tls_.get()), bytes.data(), bytes.size());
  std::array<char, 16384> buffer;
  while (true) {
    // `SSL_get_error` also looks at the thread's error queue, where older errors would mislead it.
    ERR_clear_error();
    const int count = SSL_read(tls_.get(), buffer.data(), buffer.size());
    if (count <= 0) return SSL_get_error(tls_.get(), count) == SSL_ERROR_WANT_READ;
    plain->append(buffer.data(), count);
  }
}

void Tls::send(std::string_view plain) {
  ERR_clear_error();
  if (!plain.empty()) SSL_write(tls_.get(), plain.data(), plain.size());
}

std::string Tls::takeOutgoing() {
  BIO* const outgoing = SSL_get_wbio(tls_.get());
  std::string bytes(BIO_pending(outgoing), '\0');
  if (!bytes.empty()) BIO_read(outgoing, bytes.data(), bytes.size());
  return bytes;
}

}  // namespace wyltest
