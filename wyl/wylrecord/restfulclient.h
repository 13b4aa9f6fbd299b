#ifndef WYL_WYLRECORD_RESTFULCLIENT_H_
#define WYL_WYLRECORD_RESTFULCLIENT_H_

#include <json/value.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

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
};

/// Calls to the service's REST interface. Lives on "SDKThread".
class RestFulClient {
 public:
  using Parameters = std::vector<std::pair<std::string, std::string>>;

  /// Takes what the caller needs out of a successful reply. May throw on JSON of an unexpected type, as `Json::Value`
  /// does: the reply then counts as unreadable.
  using Read = std::function<void(const Json::Value& reply)>;
  using Done = std::function<void(int result)>;

  /// A call that is under way; letting it go drops the call, and `done` never runs.
  using Call = std::shared_ptr<rtcbase::RtHttpRequest>;

  /// A client with a parent shares its login.
  explicit RestFulClient(const RestFulClient* parent = nullptr) : parent_(parent) {}
  virtual ~RestFulClient() = default;

  int initWithParent(const std::string& serverUrl);
  virtual void uninitRestFul() { server_ = {}; }
  virtual std::string getToken() const { return parent_ ? parent_->getToken() : ""; }

  bool isSecure() const { return server_.secure; }

  /// Sends the parameters in the query of a GET, or as a JSON object when the engine's option says so. `done` gets 0,
  /// the service's own refusal, or 1014 when there was no readable reply.
  [[nodiscard]] Call call(const std::string& path, const Parameters& parameters, Read read, Done done);

  /// Numbers requests, and what the application is told of them, throughout the process.
  static int nextCallId();

  /// Whether parameters go into a GET. For every client of the process.
  static void setUseGet(bool useGet);

 private:
  const RestFulClient* const parent_;
  ServiceAddress server_;
};

}  // namespace rtcimp

#endif  // WYL_WYLRECORD_RESTFULCLIENT_H_
