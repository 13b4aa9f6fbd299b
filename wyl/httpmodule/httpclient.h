#ifndef WYL_HTTPMODULE_HTTPCLIENT_H_
#define WYL_HTTPMODULE_HTTPCLIENT_H_

#include <atomic>
#include <functional>
#include <map>
#include <memory>

#include "wyl/httpmodule/httpexchange.h"
#include "wyl/httpmodule/idleconnections.h"

namespace rtcbase {

/// Runs the exchanges of all requests on "SDKThread", where they share connections.
class HttpClient {
 public:
  /// The process's client, made by the first call.
  static std::shared_ptr<HttpClient> Instance();

  HttpClient();

  /// Ends what still runs, without a word to anybody.
  ~HttpClient();

  /// Sends the request, from any thread. `done` gets the reply on "SDKThread", unless the exchange is ended before: by
  /// calling what comes back, which is possible on any thread and also when the client is gone.
  std::function<void()> start(HttpRequest request, HttpExchange::Done done);

 private:
  class Entrance;

  const std::shared_ptr<Entrance> entrance_;
  std::atomic<int> lastId_{0};

  // On "SDKThread".
  IdleConnections idle_;
  std::map<int, std::unique_ptr<HttpExchange>> exchanges_;
};

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_HTTPCLIENT_H_
