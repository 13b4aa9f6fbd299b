#include "tests/service/login.h"

#include "tests/service/digest.h"

namespace wyltest {

Login::Login(std::string accessKey, std::string secretKey)
    : accessKey_(std::move(accessKey)), secretKey_(std::move(secretKey)) {}

bool Login::accepts(const std::string& accessKey, const std::string& digest) const {
  return accessKey == accessKey_ && digest == signedWith(secretKey_, accessKey);
}

Login::Grant Login::grant() {
  Grant grant = {.random = hexadecimal(randomBytes(8)), .key = hexadecimal(randomBytes(8)), .token = ""};
  grant.token = signedWith(secretKey_, grant.random + ":" + grant.key);
  tokens_.insert(grant.token);
  return grant;
}

std::string Login::grantFiles() { return *fileTokens_.insert(hexadecimal(randomBytes(16))).first; }

}  // namespace wyltest
