/*
 * Enciphers and deciphers whole payloads with OpenSSL, both through run(), which starts a new
 * context for each call, so that calls don't depend on each other.
 */
#include "tests/service/payloadcipher.h"

#include <memory>
#include <stdexcept>

namespace wyltest {
namespace {

const EVP_CIPHER* methodFor(size_t keyLength) {
  switch (keyLength) {
    case 16:
      return EVP_aes_128_cbc();
    case 24:
      return EVP_aes_192_cbc();
    case 32:
      return EVP_aes_256_cbc();
    default:
      throw std::invalid_argument("the signal key needs 16, 24 or 32 bytes");
  }
}

const unsigned char* toOpenSsl(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }

}  // namespace

// The size comes from the member, as the parameter has been moved from by then; so `key_` has to
// stay declared before `method_`.
PayloadCipher::PayloadCipher(std::string key, std::string vector)
    : key_(std::move(key)), vector_(std::move(vector)), method_(methodFor(key_.size())) {
  if (vector_.size() != 16) throw std::invalid_argument("the signal vector needs 16 bytes");
}

std::string PayloadCipher::encipher(std::string_view plain) const { return *run(true, plain); }

std::optional<std::string> PayloadCipher::decipher(std::string_view bytes) const { return run(false, bytes); }

std::optional<std::string> PayloadCipher::run(bool encipher, std::string_view bytes) const {
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                &EVP_CIPHER_CTX_free);
  EVP_CipherInit_ex(context.get(), method_, nullptr, toOpenSsl(key_), toOpenSsl(vector_), encipher);
  // Padding adds 1 to 16 bytes: 16 bytes become 32, and 17 also become 32.
  std::string result(bytes.size() + 16, '\0');
  const auto start = reinterpret_cast<unsigned char*>(result.data());
  int length = 0;
  int rest = 0;
  if (!EVP_CipherUpdate(context.get(), start, &length, toOpenSsl(bytes), bytes.size())) return std::nullopt;
  // Writes the last block behind what the update wrote. When deciphering it fails if the input is
  // not whole blocks or doesn't end in valid padding, which decipher() passes on as nothing.
  if (!EVP_CipherFinal_ex(context.get(), start + length, &rest)) return std::nullopt;
  result.resize(length + rest);
  return result;
}

}  // namespace wyltest
