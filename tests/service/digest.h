#ifndef TESTS_SERVICE_DIGEST_H_
#define TESTS_SERVICE_DIGEST_H_

#include <string>
#include <string_view>

namespace wyltest {

std::string base64(std::string_view bytes);
std::string hexadecimal(std::string_view bytes);
std::string sha1(std::string_view bytes);
std::string hmacSha1(const std::string& key, std::string_view message);

/// Proves at the login, and later in the token, that somebody knows the secret key.
std::string signedWith(const std::string& secretKey, std::string_view message);

/// So many random bytes.
std::string randomBytes(size_t count);

}  // namespace wyltest

#endif  // TESTS_SERVICE_DIGEST_H_
