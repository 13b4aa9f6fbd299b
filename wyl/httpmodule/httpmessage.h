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

  void remove(const std::string& name);

  /// Empty without such a line.
  std::string get(const std::string& name) const;

  const std::vector<Line>& lines() const { return lines_; }

 private:
  std::string* find(const std::string& name);

  std::vector<Line> lines_;
};

/// A file that is read while it is sent, and what follows it.
struct HttpFile {
  std::string path;
  size_t size = 0;
  std::string end;
};

struct HttpRequest {
  using Verb = RtHttpRequest::Verb;

  /// Which redirections the client follows, five at most: all, or those that repeat nothing but GET and HEAD.
  enum class Redirects { never, harmless, always };

  /// Requests for an URL. They are not sendable when it begins with neither "http://" nor "https://".
  static HttpRequest get(const std::string& url);
  static HttpRequest post(const std::string& url, const std::string& contentType, const std::string& content);

  /// Goes where an URL leads that stands in a reply to this request; it may be a part of one. What is meant for one
  /// server only is not taken to another. False, and no change, when it leads nowhere.
  bool moveTo(std::string url);

  /// Whether the texts stay where they are put: a line break in one of them would begin another header, or request.
  bool isSendable() const;

  /// As it goes to the server or, `forProxy`, to a proxy that reads it and passes it on; without the file.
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
  HttpFile file;  ///< Follows the content.
  Redirects redirects = Redirects::never;
};

/// The method, as requests and proxies' challenges name it.
const char* toText(HttpRequest::Verb verb);

struct HttpReply {
  int code = 500;  ///< Also when no reply has come.

  /// Why none has come: `WYL_Error_Not_Found` when nobody knows the host, `WYL_Error_Network_Failure` when it cannot be
  /// reached or trusted, else `WYL_Error_TimeOut`.
  int failure = 0;
  bool isComplete = false;
  size_t contentLength = 0;  ///< What the header says, or else what came.
  std::string body;
  std::vector<std::string> proxyChallenges;
  HttpHeaders headers;  ///< Only those that the client needs itself.
};

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_HTTPMESSAGE_H_
