#ifndef WYL_WYLRECORD_AUTHRESTFULCLIENT_H_
#define WYL_WYLRECORD_AUTHRESTFULCLIENT_H_

#include <json/value.h>

#include <cstdint>
#include <functional>
#include <string>

#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

/// The client that logs the application in and holds the token.
class AuthRestFulClient : public RestFulClient {
 public:
  /// Proves the access key with the secret key. `done` gets the outcome of the login, unless another one begins before.
  [[nodiscard]] int initWithKey(const std::string& serverUrl, const std::string& accessKey,
                                const std::string& secretKey, Done done);

  /// Takes a token that the application has got from the service itself.
  [[nodiscard]] int initWithToken(const std::string& serverUrl, const std::string& token);

  /// For a service that needs none.
  [[nodiscard]] int initWithoutLogin(const std::string& serverUrl);

  void uninitRestFul() override;

  /// Logs in once more with the same keys; the token stays as it is when that fails.
  void authenticate(Done done);

  /// The service does not know `refused` any more. True when it is worth asking again a little later: there is another
  /// token by now, or a login is under way that brings one. Not for tokens that the application has got itself.
  bool renewToken(const std::string& refused);

  std::string getToken() const { return token_; }
  int setToken(const std::string& token);

  /// Takes the token that the service sends with another reply.
  void updateToken(const Json::Value& reply);

 private:
  void forgetLogin();

  /// How both sides turn a text and the secret key into proof or token.
  std::string digest(const std::string& text) const;
  std::string tokenFrom(const Json::Value& reply) const;

  std::string accessKey_;
  std::string secretKey_;
  std::string token_;
  std::string loginToken_;  // The one that the last login brought.
  int64_t renewedAt_ = 0;   // The last end of a `renewToken`, on the clock of `rtc::TimeMillis`.
  bool isTokenExternal_ = false;
  Call login_;  // Null when none is under way.
};

}  // namespace rtcimp

#endif  // WYL_WYLRECORD_AUTHRESTFULCLIENT_H_
