#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_VIDEOBITRATES_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_VIDEOBITRATES_H_

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "wyl/wylbase/peerconnection/session/sessionparts.h"

namespace rtcimp {

/// How much the own videos may send, in bits a second, by their device ids. For "SDKThread".
class VideoBitrates {
 public:
  struct Limits {
    int min, max;
  };

  /// `WYL_Error_Invalid_Arg` for limits that are none. A minimum that is no lower than the maximum is lowered.
  [[nodiscard]] int set(const std::string& deviceId, Limits limits);
  void forget(const std::string& deviceId) { limits_.erase(deviceId); }
  void clear() { limits_.clear(); }
  /// Without limits, what a picture of the size that was published last begins with.
  Limits get(const std::string& deviceId) const;
  void setInitialSize(uint32_t width, uint32_t height);

  /// Holds what the connection sends to the limits. The engine gets no minima: it never goes below one, and so would
  /// choke a thin link.
  void apply(webrtc::PeerConnectionInterface& connection, const std::vector<Resource>& sent);

 private:
  std::map<std::string, Limits> limits_;
  Limits initial_ = {.min = 100'000, .max = 8'000'000};
  int total_ = 0;  // That the connection has; 0: none.
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_VIDEOBITRATES_H_
