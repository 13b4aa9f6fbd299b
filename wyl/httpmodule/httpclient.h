#ifndef WYL_HTTPMODULE_HTTPCLIENT_H_
#define WYL_HTTPMODULE_HTTPCLIENT_H_

#include <map>
#include <memory>

#include "absl/functional/any_invocable.h"
#include "rtc_base/thread.h"
#include "wyl/httpmodule/httpexchange.h"
#include "wyl/httpmodule/idleconnections.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/thread/threadmanager.h"

namespace rtcbase {

/// `HttpReply::failure` of a finished request.
int failureOf(const RtHttpRequest& request);

/// Sends a file behind the content.
void setFile(RtHttpRequest& request, const HttpFile& file);

/// Runs the exchanges of all requests on "SDKThread", where they share connections. The process's one client is made by
/// the first request and belongs to the registry.
class HttpClient {
 public:
  /// Called on "SDKThread", unless the exchange is ended before. `caller` is "SDKThread" for what was started there,
  /// else "SignalThread".
  using Done = absl::AnyInvocable<void(HttpReply reply, rtc::Thread* caller) &&>;

  /// A number of its own for an exchange.
  static int newExchange();

  /// These may be called on any thread, even while the engine shuts down, but not with a lock that `done` takes. False
  /// when the system refuses threads.
  [[nodiscard]] static bool start(int exchange, HttpRequest request, Done done);
  static void end(int exchange);

  /// The threads stay until the client is gone.
  explicit HttpClient(std::shared_ptr<rtcimp::ThreadManagerImp> threads);

  /// Ends what still runs, without a word to anybody.
  ~HttpClient();

 private:
  bool run(int exchange, HttpRequest request, Done done);
  HttpCache* cache();

  const std::shared_ptr<rtcimp::ThreadManagerImp> threads_;

  // On "SDKThread".
  IdleConnections idle_;
  std::unique_ptr<HttpCache> cache_;  // In the engine's folder for files, once it has one.
  std::map<int, std::unique_ptr<HttpExchange>> exchanges_;

  rtcimp::PostedTasks tasks_;
};

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_HTTPCLIENT_H_
