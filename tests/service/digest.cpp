#include "tests/service/digest.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>
#include <openssl/sha.h>

namespace wyltest {
namespace {

const unsigned char* toOpenSsl(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }
unsigned char* toOpenSsl(std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

}  // namespace

std::string base64(std::string_view bytes) {
  std::string text((bytes.size() + 2) / 3 * 4, '\0');
  EVP_EncodeBlock(toOpenSsl(text), toOpenSsl(bytes), bytes.size());
  return text;
}

std::string hexadecimal(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string text;
  for (const unsigned char byte : bytes) {
    text += kDigits[byte >> 4];
    text += kDigits[byte & 15];
  }
  return text;
}

std::string sha1(std::string_view bytes) {
  std::string digest(SHA_DIGEST_LENGTH, '\0');
  SHA1(toOpenSsl(bytes), bytes.size(), toOpenSsl(digest));
  return digest;
}

std::string hmacSha1(const std::string& key, std::string_view message) {
  std::string digest(SHA_DIGEST_LENGTH, '\0');
  HMAC(EVP_sha1(), key.data(), key.size(), toOpenSsl(message), message.size(), toOpenSsl(digest), nullptr);
  return digest;
}

std::string signedWith(const std::string& secretKey, std::string_view message) {
  return base64(hexadecimal(hmacSha1(secretKey, message)));
}

std::string randomBytes(size_t count) {
  std::string bytes(count, '\0');
  RAND_bytes(toOpenSsl(bytes), count);
  return bytes;
}

}  // namespace wyltest
