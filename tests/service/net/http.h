#ifndef TESTS_SERVICE_NET_HTTP_H_
#define TESTS_SERVICE_NET_HTTP_H_

#include <map>
#include <string>
#include <string_view>

namespace wyltest {

struct HttpRequest {
  std::string method;  ///< Empty when the bytes were no HTTP.
  std::string path;    ///< Without the query.
  /// Of the query, or the members of a JSON body.
  std::map<std::string, std::string> parameters;
  std::map<std::string, std::string> headers;  ///< By lower-case name.
  std::string body;
  bool secure = false;  ///< Came over TLS.
  bool last = false;    ///< On its connection, as the client wishes.
};

/// Reads the request at the start of `bytes` and returns its length, or 0 while it is incomplete.
size_t readHttpRequest(std::string_view bytes, HttpRequest* request);

/// The bytes of a reply with `headers`, each ending in a line break.
std::string httpReply(int status, std::string_view headers, std::string_view body);

}  // namespace wyltest

#endif  // TESTS_SERVICE_NET_HTTP_H_
