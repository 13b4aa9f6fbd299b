#ifndef WYL_WYLRECORD_RESTFULCLIENT_H_
#define WYL_WYLRECORD_RESTFULCLIENT_H_

#include <json/value.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "wyl/httpmodule/httpmessage.h"
#include "wyl/rthttprequest.h"

namespace rtcimp {

/// Where the service is, as its URL says.
struct ServiceAddress {
  std::string host;
  int port = 80;
  bool secure = false;
  std::string path;  ///< Begins with "/", without one at the end; empty when the URL has none.

  /// An URL without "https://" or "http://" means plain HTTP. The host is empty when there is none.
  static ServiceAddress parse(std::string url);

  bool operator==(const ServiceAddress& other) const = default;
};

/// Calls to the service's REST interface. Lives on "SDKThread".
class RestFulClient {
 public:
  /// Texts and numbers.
  using Parameters = std::vector<std::pair<std::string, Json::Value>>;

  /// Takes what the caller needs out of a successful reply. May throw on JSON of an unexpected type, as `Json::Value`
  /// does: the reply then counts as unreadable.
  using Read = std::function<void(const Json::Value& reply)>;
  using Done = std::function<void(int result)>;

  /// A call that is under way; letting it go drops the call, and `done` never runs.
  using Call = std::shared_ptr<rtcbase::RtHttpRequest>;

  virtual ~RestFulClient() = default;

  [[nodiscard]] int initWithParent(const std::string& serverUrl);
  virtual void uninitRestFul() {
    server_ = {};
    fileServers_.clear();
  }

  bool isSecure() const { return server_.secure; }

  /// The service itself has named an URL of its files. Does nothing when that is less secret than its calls are.
  void addFileServer(const std::string& url);

  /// Whether an URL leads to a file of the service, at an address that it has named itself: tokens go nowhere else.
  /// Participants tell each other such URLs, so none of them may be a call of this interface.
  bool mayHoldToken(const std::string& url) const { return fileServerOf(url) != nullptr; }

  /// The same file at an address that the service has named. Only who has sent a file himself knows them all: to the
  /// others, another port of the service's host stands for that of its calls.
  std::string atNamedAddress(const std::string& url) const;

  /// Sends the parameters in the query of a GET, or as a JSON object when the engine's option says so; of two with the
  /// same name, that has the first. `done` gets 0, the service's own refusal, or 1014 when there was no readable reply,
  /// for whatever reason: the log has it.
  [[nodiscard]] Call call(const std::string& path, const Parameters& parameters, Read read, Done done);

  /// Posts `content` and a file, which must stay as it is meanwhile. For everything, up to the last byte of the reply,
  /// there are `timeout` milliseconds.
  [[nodiscard]] Call postFile(const std::string& path, const std::string& contentType, const std::string& content,
                              const rtcbase::HttpFile& file, int timeout, Read read, Done done);

  /// Fetches a file of the service, whose `url` is for `mayHoldToken` to accept. `done` gets nothing when it fails.
  [[nodiscard]] Call fetch(const std::string& url, int timeout,
                           std::function<void(const std::optional<std::string>& bytes)> done);

  /// Numbers requests, and what the application is told of them, throughout the process.
  static int nextCallId();

 private:
  static Call requestTo(const ServiceAddress& server, const std::string& path, int timeout);
  const ServiceAddress* fileServerOf(const std::string& url) const;

  ServiceAddress server_;
  std::vector<ServiceAddress> fileServers_;  // Without paths.
};

}  // namespace rtcimp

#endif  // WYL_WYLRECORD_RESTFULCLIENT_H_
