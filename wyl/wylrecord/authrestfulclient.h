#ifndef WYL_WYLRECORD_AUTHRESTFULCLIENT_H_
#define WYL_WYLRECORD_AUTHRESTFULCLIENT_H_

#include <json/value.h>

#include <functional>
#include <string>

#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

/// The client that logs the application in and holds the token.
class AuthRestFulClient : public RestFulClient {
 public:
  /// Proves the access key with the secret key. `done` gets the outcome of the login.
  int initWithKey(const std::string& serverUrl, const std::string& accessKey, const std::string& secretKey, Done done);

  /// Takes a token that the application has got from the service itself.
  int initWithToken(const std::string& serverUrl, const std::string& token);

  void uninitRestFul() override;

  /// Logs in once more with the same keys; the token stays as it is when that fails.
  void authenticate(Done done);

  std::string getToken() const override { return token_; }
  int setToken(const std::string& token);

  /// Takes the token that the service sends with another reply.
  void updateToken(const Json::Value& reply);

 private:
  /// How both sides turn a text and the secret key into proof or token.
  std::string digest(const std::string& text) const;
  std::string tokenFrom(const Json::Value& reply) const;

  std::string accessKey_;
  std::string secretKey_;
  std::string token_;
  bool isTokenExternal_ = false;
  Call login_;
};

}  // namespace rtcimp

#endif  // WYL_WYLRECORD_AUTHRESTFULCLIENT_H_
