#ifndef WYL_HTTPMODULE_HTTPMESSAGE_H_
#define WYL_HTTPMODULE_HTTPMESSAGE_H_

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "wyl/rthttprequest.h"

namespace rtcbase {

/// Names of headers, and words in them, may differ in case.
bool isSameName(std::string_view left, std::string_view right);

/// Header lines, one for each name.
class HttpHeaders {
 public:
  using Line = std::pair<std::string, std::string>;

  void set(const std::string& name, const std::string& value);

  /// Puts the value behind one that is there, after a comma.
  void add(const std::string& name, const std::string& value);
  void addIfMissing(const std::string& name, const std::string& value);

  const std::vector<Line>& lines() const { return lines_; }

 private:
  std::string* find(const std::string& name);

  std::vector<Line> lines_;
};

struct HttpRequest {
  using Verb = RtHttpRequest::Verb;

  /// Whether the texts stay where they are put: a line break in one of them would begin another header, or request.
  bool isSendable() const;

  /// As it goes to the server or, `forProxy`, to a proxy that reads it and passes it on.
  std::string toText(bool forProxy) const;

  /// What the request line asks for.
  std::string target(bool forProxy) const;

  /// The host, and the port if it is not the usual one.
  std::string server() const;

  std::string userAgent;
  std::string host;
  int port = 80;
  bool secure = false;
  int timeout = 30'000;
  Verb verb = Verb::GET;
  std::string path;
  HttpHeaders headers;
  std::string content;
};

/// The method, as requests and proxies' challenges name it.
const char* toText(HttpRequest::Verb verb);

struct HttpReply {
  int code = 500;  ///< Also when no reply has come.
  bool isComplete = false;
  size_t contentLength = 0;  ///< What the header says, or else what came.
  std::string body;
  std::vector<std::string> proxyChallenges;
};

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_HTTPMESSAGE_H_
