#include "wyl/wylbase/peerconnection/streams/mediaid.h"

#include <tuple>

#include "wyl/wylcommon/text/enumtext.h"
#include "wyl/wylcommon/text/format.h"

namespace rtcimp {

std::string MediaId::toString() const {
  const std::string typeName = enumText(type, {"MediaType_unknown", "audio", "video", "screen"}, "");
  char text[255];
  SafeSnprintf(text, sizeof(text), "userId = %s, deviceId = %s, type = %s,keepAlivetime=%d,isself:%d", userId.c_str(),
               deviceId.c_str(), typeName.c_str(), keepAlivetime, isself);
  return text;
}

bool operator<(const MediaId& a, const MediaId& b) {
  return std::tie(a.userId, a.deviceId) < std::tie(b.userId, b.deviceId);
}

}  // namespace rtcimp
