#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMSESSIONMANAGER_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMSESSIONMANAGER_H_

#include <memory>

#include "wyl/wylbase/peerconnection/streamsession.h"

namespace rtcimp {

/// Gives a room the stream session for its kind of media server. Belongs to "SDKThread".
class StreamSessionManager {
 public:
  enum Type { mcu = 1, peerToPeer = 2 };

  void setStreamSessionType(int type) { type_ = type; }
  int getStreamSessionType() const { return type_; }

  /// The session of the type that is set, made by the first call. Null for `peerToPeer`, which the kit does not have.
  std::shared_ptr<StreamSession> GetDefaultStreamSession() { return GetStreamSession(type_); }
  std::shared_ptr<StreamSession> GetStreamSession(int type);

 private:
  int type_ = mcu;
  std::shared_ptr<StreamSession> session_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMSESSIONMANAGER_H_
