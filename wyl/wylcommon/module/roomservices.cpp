#include "wyl/wylcommon/module/roomservices.h"

#include "wyl/log/log.h"
#include "wyl/wylcommon/module/deviceid2userid.h"

namespace rtcimp {

bool RoomServices::isOfOthers(const std::string& deviceId) {
  const std::string owner = getDeviceId2UserId().GetUserId(deviceId);
  return !owner.empty() && owner != getSelfUser().userId;
}

std::string RoomServices::subjectOf(int32_t nodeId, const qelv::wyl::User& sender) const {
  const auto node = static_cast<uint32_t>(nodeId);
  const std::string userId = findUserByNodeId(node).userId;
  const bool mayTell = sender.nodeId == kServer || sender.nodeId == node;
  if (mayTell && userId != getSelfUser().userId) return userId;
  WYL_LOG_OF(this, INFO) << "not taken from node " << sender.nodeId << " about " << node;
  return "";
}

}  // namespace rtcimp
