#ifndef WYL_ROOM_LATEINVITATIONS_H_
#define WYL_ROOM_LATEINVITATIONS_H_

#include <cstdint>
#include <map>
#include <string>
#include <utility>

#include "rtc_base/time_utils.h"
#include "wyl/wylcommon/values/returntimes.h"

namespace rtcimp {

/// Invitations that had no answer when their connection ended. The network may still bring one to the server, which
/// then takes it for the same user somewhere else and removes the stay that has followed. On "SDKThread".
class LateInvitations {
 public:
  void add(const std::string& roomId, const std::string& userId) { sentAt_[{roomId, userId}] = rtc::TimeMillis(); }

  /// Whether one may have arrived just now. All that were held back arrive at the same time, so this is true once.
  bool take(const std::string& roomId, const std::string& userId) {
    const auto sent = sentAt_.extract({roomId, userId});
    return sent && rtc::TimeMillis() - sent.mapped() < returning::kLateInvitation.ms();
  }

 private:
  std::map<std::pair<std::string, std::string>, int64_t> sentAt_;  // By room and user.
};

}  // namespace rtcimp

#endif  // WYL_ROOM_LATEINVITATIONS_H_
