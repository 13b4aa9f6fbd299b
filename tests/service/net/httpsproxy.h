#ifndef TESTS_SERVICE_NET_HTTPSPROXY_H_
#define TESTS_SERVICE_NET_HTTPSPROXY_H_

#include <string>
#include <vector>

#include "tests/service/net/server.h"

namespace wyltest {

/// Connects its clients with the ports of this machine, whatever host they ask for.
class HttpsProxy : public Server {
 public:
  explicit HttpsProxy(EventLoop& loop);

  int port() const { return port_; }
  /// The hosts and ports that were asked for.
  std::vector<std::string> targets() const;

 private:
  class End;
  void onCut() override {}

  std::vector<std::string> targets_;  // Of the loop's thread.
  const int port_;
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_HTTPSPROXY_H_
