#include "wyl/wylcommon/module/participantlimit.h"

#include "wyl/log/log.h"

namespace rtcimp {

bool ParticipantLimit::allows(const std::string& userId, size_t amount) {
  if (amount <= kind_.most) return true;
  if (refused_.insert(userId).second) {
    WYL_LOG_OF(this, WARNING) << "dropped: more than " << kind_.most << " " << kind_.what << ",userId=" << userId;
  }
  return false;
}

}  // namespace rtcimp
