/*
 * Defines three fixed user ids and writes users and their devices as short texts.
 */
#include "wyl/user.h"

#include "wyl/wylcommon/text/format.h"

namespace qelv {

const std::string WYL_userId_allUser = "userId2allUser";
const std::string WYL_userId_allUserWithoutMe = "userId2withoutMe";
const std::string WYL_userId_noneUser = "userId2None";

namespace wyl {

// With every device present and on, the result is "[cam on, mic on, srn on]"; with none it is
// "[]".
std::string toString(const UserStatus& status) {
  std::string text = "[";
  if (status.hasCamera()) text += "cam ";
  if (status.isCameraOn()) text += "on, ";
  if (status.hasMicrophone()) text += "mic ";
  if (status.isMicrophoneOn()) text += "on, ";
  if (status.isScreenOn()) text += "srn on";
  return text + "]";
}

std::string toString(const User& user) {
  // Without an id the other fields are left out, even a name that is set.
  if (user.userId.empty()) return "NULL";
  char text[256];
  rtcimp::SafeSnprintf(text, sizeof(text), " [%d:%s %s] %s", user.nodeId, user.userId.c_str(),
                       toString(user.status).c_str(), user.userName.c_str());
  return text;
}

}  // namespace wyl
}  // namespace qelv
