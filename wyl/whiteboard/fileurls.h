#ifndef WYL_WHITEBOARD_FILEURLS_H_
#define WYL_WHITEBOARD_FILEURLS_H_

#include <string>

#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

/// The URLs of a room's files. The application gets them with the room's token; what is kept or sent has none. On
/// "SDKThread".
class FileUrls {
 public:
  explicit FileUrls(const RestFulClient& service) : service_(service) {}

  /// The token becomes the first parameter of the query. An URL without a query needs none, and one that leads anywhere
  /// but to the service must not have it.
  std::string withToken(const std::string& url, const std::string& token) const;

  /// Without any that was put in, be it for another room.
  static std::string withoutToken(std::string url);

 private:
  const RestFulClient& service_;
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_FILEURLS_H_
