#ifndef TESTS_SERVICE_LOGIN_H_
#define TESTS_SERVICE_LOGIN_H_

#include <set>
#include <string>

namespace wyltest {

/// Who may use the service: an application with its two keys gets a token, and whoever has a token may do the rest.
class Login {
 public:
  Login(std::string accessKey, std::string secretKey);

  bool accepts(const std::string& accessKey, const std::string& digest) const;

  /// The client computes the token from `random` and `key`, as only those can who know the secret key.
  struct Grant {
    std::string random;
    std::string key;
    std::string token;
  };
  Grant grant();

  /// Whoever has joined a room gets one of its own, which is good for files.
  std::string grantFiles();
  bool knowsForFiles(const std::string& token) const { return fileTokens_.contains(token) || knows(token); }

  void forget() { tokens_.clear(); }
  bool knows(const std::string& token) const { return tokens_.contains(token); }

 private:
  const std::string accessKey_;
  const std::string secretKey_;
  std::set<std::string> tokens_;
  std::set<std::string> fileTokens_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_LOGIN_H_
