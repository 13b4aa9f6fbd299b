#ifndef TESTS_SERVICE_NET_HTTPSPROXY_H_
#define TESTS_SERVICE_NET_HTTPSPROXY_H_

#include <string>
#include <vector>

#include "tests/service/net/http.h"
#include "tests/service/net/server.h"

namespace wyltest {

/// Connects its clients with the ports of this machine, whatever host they ask for.
class HttpsProxy : public Server {
 public:
  explicit HttpsProxy(EventLoop& loop);

  int port() const { return port_; }
  /// Asks for the password by Digest from now on, in a reply with a very long line.
  void askForPassword(const std::string& user, const std::string& password);

  /// The hosts and ports that were asked for.
  std::vector<std::string> targets() const;

 private:
  class End;
  void onCut() override {}
  bool knows(const HttpRequest& request) const;

  // Of the loop's thread.
  std::string user_;
  std::string password_;
  std::vector<std::string> targets_;
  const int port_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_HTTPSPROXY_H_
