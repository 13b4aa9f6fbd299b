#include "wyl/wylrecord/authrestfulclient.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <stdexcept>
#include <utility>

#include "rtc_base/third_party/base64/base64.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/inputcheck.h"
#include "wyl/wylcommon/textcodec.h"

namespace rtcimp {

int AuthRestFulClient::initWithKey(const std::string& serverUrl, const std::string& accessKey,
                                   const std::string& secretKey, Done done) {
  if (accessKey.empty() || secretKey.empty()) {
    WYL_LOG_OF(this, ERROR) << (accessKey.empty() ? "accessKey is empty." : "secretKey is empty.");
    return WYL_Error_Invalid_Arg;
  }
  if (int result = initWithParent(serverUrl)) return result;
  accessKey_ = accessKey;
  secretKey_ = secretKey;
  token_.clear();
  isTokenExternal_ = false;
  authenticate(std::move(done));
  return WYL_Success;
}

int AuthRestFulClient::initWithToken(const std::string& serverUrl, const std::string& token) {
  if (int result = InputStringArgValid(token)) return result;
  if (int result = initWithParent(serverUrl)) return result;
  token_ = token;
  isTokenExternal_ = true;
  return WYL_Success;
}

void AuthRestFulClient::uninitRestFul() {
  login_.reset();
  accessKey_.clear();
  secretKey_.clear();
  token_.clear();
  RestFulClient::uninitRestFul();
}

void AuthRestFulClient::authenticate(Done done) {
  const Parameters proof = {{"access_key", accessKey_}, {"digest", digest(accessKey_)}};
  login_ = call(
      "/rtc/auth/valid", proof, [this](const Json::Value& reply) { token_ = tokenFrom(reply); }, std::move(done));
}

int AuthRestFulClient::setToken(const std::string& token) {
  if (int result = InputStringArgValid(token)) return result;
  token_ = token;
  return WYL_Success;
}

void AuthRestFulClient::updateToken(const Json::Value& reply) {
  token_ = isTokenExternal_ ? reply["room_token"].asString() : tokenFrom(reply);
}

std::string AuthRestFulClient::tokenFrom(const Json::Value& reply) const {
  if (!reply.isMember("random") || !reply.isMember("key")) throw Json::RuntimeError("no random or no key");
  return digest(reply["random"].asString() + ":" + reply["key"].asString());
}

std::string AuthRestFulClient::digest(const std::string& text) const {
  unsigned char code[EVP_MAX_MD_SIZE];
  unsigned int length = 0;
  HMAC(EVP_sha1(), secretKey_.data(), static_cast<int>(secretKey_.size()),
       reinterpret_cast<const unsigned char*>(text.data()), text.size(), code, &length);
  return rtc::Base64::Encode(rtcbase::to_hex_string({reinterpret_cast<const char*>(code), length}));
}

}  // namespace rtcimp
