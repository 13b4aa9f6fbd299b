#ifndef TESTS_HTTPMODULE_SCRIPTEDSERVER_H_
#define TESTS_HTTPMODULE_SCRIPTEDSERVER_H_

#include <string>
#include <thread>
#include <vector>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "tests/support/certificates.h"
#include "tests/support/event.h"

namespace wyltest {

/// An HTTP server on a free port of 127.0.0.1 that answers word by word what a test tells it.
class ScriptedServer {
 public:
  struct Reply {
    std::string text;
    bool thenCloses = false;
    bool isEndless = false;  ///< Again and again, until the client goes.
    bool isLast = false;     ///< Nothing that the client sends later arrives.
  };

  /// The replies to the requests of one connection; without any it stays open and silent.
  using Connection = std::vector<Reply>;

  /// The last connection of the script stands for all that follow, and so does the last reply of a connection.
  explicit ScriptedServer(std::vector<Connection> script, TlsContext tls = nullptr);
  ~ScriptedServer();

  int port() const { return port_; }

  /// Every request so far, bodies included.
  std::vector<std::string> requests() const;

  /// Whether the first request comes, and whether a client closes its connection.
  Event received;
  Event left;

 private:
  class Stream;

  void listen();
  void serve(int socket, const Connection& connection);
  void answer(Stream stream, const Connection& connection);

  const std::vector<Connection> script_;
  const TlsContext tls_;
  int listening_ = -1;
  int port_ = 0;

  mutable webrtc::Mutex lock_;
  std::vector<std::string> requests_ RTC_GUARDED_BY(lock_);

  // Of the accepting thread.
  std::vector<int> sockets_;
  std::vector<std::thread> serving_;
  std::thread accepting_;
};

/// "200 OK" with a body.
std::string ok(const std::string& body);

}  // namespace wyltest

#endif  // TESTS_HTTPMODULE_SCRIPTEDSERVER_H_
