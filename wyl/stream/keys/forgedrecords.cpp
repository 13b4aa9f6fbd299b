#include <openssl/ssl.h>

#include <cstdint>

#include "api/array_view.h"
#include "modules/rtp_rtcp/source/byte_io.h"

/// Whoever can reach a connection's port can forge a DTLS record for it. Without the keys that means nothing, but
/// OpenSSL ends the connection when there is less in the record than the cipher adds to any content. Such packets do
/// not get that far.
///
/// The linker leads its calls of `SSL_set_bio` here: those of this library only.
namespace {

using Packet = rtc::ArrayView<const uint8_t>;

size_t addedBytes(const SSL* connection) {
  constexpr size_t kTag = 16, kNonce = 8;
  const SSL_CIPHER* const cipher = SSL_get_current_cipher(connection);
  const int kind = cipher ? SSL_CIPHER_get_cipher_nid(cipher) : NID_undef;
  return kind == NID_aes_128_gcm || kind == NID_aes_256_gcm ? kNonce + kTag : kTag;
}

bool isForged(Packet packet, size_t addedBytes) {
  constexpr size_t kEpoch = 3, kLength = 11, kHeader = 13;
  while (packet.size() >= kHeader) {
    const size_t length = webrtc::ByteReader<uint16_t>::ReadBigEndian(packet.data() + kLength);
    const bool isEncrypted = webrtc::ByteReader<uint16_t>::ReadBigEndian(packet.data() + kEpoch) > 0;
    if (isEncrypted && length < addedBytes) return true;
    packet = packet.subview(kHeader + length);
  }
  return false;
}

long dropForged(BIO* network, int operation, const char* packet, size_t /*room*/, int /*argument*/, long /*argument*/,
                int result, size_t* size) {
  if (operation != (BIO_CB_READ | BIO_CB_RETURN) || result <= 0) return result;
  const auto* const connection = reinterpret_cast<const SSL*>(BIO_get_callback_arg(network));
  if (!isForged({reinterpret_cast<const uint8_t*>(packet), *size}, addedBytes(connection))) return result;
  BIO_set_retry_read(network);  // As if nothing had come.
  return -1;
}

}  // namespace

extern "C" {

// NOLINTBEGIN(bugprone-reserved-identifier): the linker's names.
void __real_SSL_set_bio(SSL* connection, BIO* in, BIO* out);
void __wrap_SSL_set_bio(SSL* connection, BIO* in, BIO* out);
// NOLINTEND(bugprone-reserved-identifier)

void __wrap_SSL_set_bio(SSL* connection, BIO* in, BIO* out) {
  if (in && SSL_is_dtls(connection)) {
    BIO_set_callback_ex(in, dropForged);
    BIO_set_callback_arg(in, reinterpret_cast<char*>(connection));
  }
  __real_SSL_set_bio(connection, in, out);
}
}
