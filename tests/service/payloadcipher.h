#ifndef TESTS_SERVICE_PAYLOADCIPHER_H_
#define TESTS_SERVICE_PAYLOADCIPHER_H_

#include <openssl/evp.h>

#include <optional>
#include <string>
#include <string_view>

namespace wyltest {

/// AES-CBC with padding, starting from the same vector for every PDU.
class PayloadCipher {
 public:
  /// Throws unless the key has 16, 24 or 32 bytes and the vector 16.
  PayloadCipher(std::string key, std::string vector);

  std::string encipher(std::string_view plain) const;
  /// Nothing when the bytes were not enciphered with this key.
  std::optional<std::string> decipher(std::string_view bytes) const;

 private:
  std::optional<std::string> run(bool encipher, std::string_view bytes) const;

  const std::string key_;
  const std::string vector_;
  const EVP_CIPHER* const method_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_PAYLOADCIPHER_H_
