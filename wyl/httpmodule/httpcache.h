#ifndef WYL_HTTPMODULE_HTTPCACHE_H_
#define WYL_HTTPMODULE_HTTPCACHE_H_

#include <cstdint>
#include <optional>
#include <string>

#include "wyl/httpmodule/diskcache.h"
#include "wyl/httpmodule/httpmessage.h"

namespace rtcbase {

/// Replies that need not be fetched again. Only those that say how long they are good for, or by what to recognise a
/// change, are kept, and none that is somebody's own. A request with "Cache-Control: no-store" leaves no trace.
class HttpCache {
 public:
  explicit HttpCache(const std::string& folder) : cache_(folder, kLimit) {}

  /// The kept reply while it is good.
  std::optional<HttpReply> find(const HttpRequest& request) const;

  /// Makes the server send the reply only if it has changed since it was kept. False when there is none, or the caller
  /// asks for that himself.
  bool askForChange(HttpRequest* request) const;

  /// Keeps the reply if it may. The server's word that nothing has changed, after `askForChange`, becomes the kept
  /// reply.
  void take(const HttpRequest& request, HttpReply* reply);

 private:
  static constexpr size_t kLimit = 50 << 20;

  std::optional<HttpReply> read(const HttpRequest& request) const;

  DiskCache cache_;
};

/// "Sun, 06 Nov 1994 08:49:37 GMT" in seconds since 1970. Nothing for any other form.
std::optional<int64_t> readHttpDate(const std::string& text);

}  // namespace rtcbase

#endif  // WYL_HTTPMODULE_HTTPCACHE_H_
