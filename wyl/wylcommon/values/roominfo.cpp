/*
 * Turns room and connection states into words, handing `enumText` each value with its list of
 * names and a fallback word.
 */
#include "wyl/roominfo.h"

#include "wyl/wylcommon/text/enumtext.h"

namespace qelv::wyl {

std::string toString(RoomStatus status) {
  return rtcimp::enumText(status, {"scheduled", "opening", "locked", "closed"}, "err");
}

std::string toString(ConnectionStatus status) {
  return rtcimp::enumText(
      status, {"init", "connecting", "connected", "connectFailed", "dataconnecting", "dataconnected"}, "Error");
}

}  // namespace qelv::wyl
