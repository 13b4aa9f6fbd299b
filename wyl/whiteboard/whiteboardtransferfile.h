#ifndef WYL_WHITEBOARD_WHITEBOARDTRANSFERFILE_H_
#define WYL_WHITEBOARD_WHITEBOARDTRANSFERFILE_H_

#include <functional>
#include <string>

#include "wyl/wylrecord/restfulclient.h"

namespace rtcimp {

/// Brings the images behind whiteboards to the service and back. On "SDKThread".
class WhiteBoardTransferFile {
 public:
  using Call = RestFulClient::Call;

  /// Gets the service's result and, when that is 0, the URL from which the file can be fetched.
  using Uploaded = std::function<void(int result, const std::string& url)>;

  explicit WhiteBoardTransferFile(RestFulClient& service) : service_(service) {}

  /// Null for a file that cannot be read; `done` is not called then. Letting the call go ends the upload. Large files
  /// get more than `timeout` milliseconds.
  [[nodiscard]] Call uploadfile(const std::string& path, const std::string& token, int timeout, Uploaded done);

  /// Gets the path of the local file, or an empty one when there is none.
  using Downloaded = std::function<void(const std::string& path)>;

  /// Null for an URL that does not lead to the service. The file gets a name of its own in `folder`.
  [[nodiscard]] Call downloadfile(const std::string& url, const std::string& folder, int timeout, Downloaded done);

 private:
  RestFulClient& service_;
};

}  // namespace rtcimp

#endif  // WYL_WHITEBOARD_WHITEBOARDTRANSFERFILE_H_
