#ifndef TESTS_SERVICE_RESTSERVER_H_
#define TESTS_SERVICE_RESTSERVER_H_

#include <json/value.h>

#include <chrono>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "tests/service/filestore.h"
#include "tests/service/net/http.h"
#include "tests/service/net/server.h"
#include "tests/service/servicesettings.h"
#include "tests/support/arrivals.h"

namespace wyltest {

class HttpConnection;
class Login;
class ReportServer;
class RoomServer;

/// The REST calls, over HTTP and HTTPS. Paths are given without the base path and the query.
class RestServer : public Server {
 public:
  /// The next request for this path. Each is returned once.
  HttpRequest nextRequest(const std::string& path);
  /// All requests for this path so far, oldest first.
  std::vector<HttpRequest> requests(const std::string& path) const;

  /// Answers every request for this path so, whatever it asks.
  void answer(const std::string& path, int status, const std::string& body);
  /// Answers for this path leave so much later.
  void delay(const std::string& path, std::chrono::milliseconds time);
  /// Ends `answer` and `delay`, for all paths.
  void answerTruly();

  /// Keeps a file as if a client had uploaded it. Returns its URL.
  std::string keep(const std::string& fileName, const std::string& content);

  // For the service.

  RestServer(EventLoop& loop, const ServiceSettings& settings, Login& login, RoomServer& room,
             const ReportServer& reports);

  const ServicePorts& ports() const { return ports_; }
  std::string url(bool secure) const;

 private:
  struct Reply {
    int status;
    std::string body;
    std::string meaning;  // For people.
  };
  struct Manner {
    std::optional<Reply> reply;
    std::chrono::milliseconds delay{0};
  };
  using Call = Json::Value (RestServer::*)(const HttpRequest&);
  static const std::map<std::string, Call> kCalls;
  static const Reply kUnknown;

  void onCut() override { requests_.takeAll(); }
  void onRequest(const std::shared_ptr<HttpConnection>& connection, HttpRequest request);
  bool removeBasePath(HttpRequest* request) const;
  Reply replyTo(const HttpRequest& request);

  Json::Value logIn(const HttpRequest& request);
  Json::Value serverInfo(const HttpRequest& request);
  Json::Value keepFile(const HttpRequest& request);
  Reply fileFor(const HttpRequest& request) const;
  Json::Value findRoomServer(const HttpRequest& request);

  // About rooms that were scheduled.
  Json::Value createRoom(const HttpRequest& request);
  Json::Value deleteRoom(const HttpRequest& request);
  Json::Value getRoom(const HttpRequest& request);
  Json::Value countUsers(const HttpRequest& request);
  Json::Value callDevice(const HttpRequest& request);
  Json::Value record(const HttpRequest& request);

  const ServiceSettings& settings_;
  Login& login_;
  RoomServer& room_;
  const ReportServer& reports_;
  ServicePorts ports_;

  Arrivals<HttpRequest> requests_;
  std::map<std::string, Manner> manners_;  // By path.
  FileStore files_;
  std::map<std::string, Json::Value> scheduled_;  // What is told of a room, by its id.
  int nextRoom_ = 100'000;                        // The id of one that comes without.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_RESTSERVER_H_
