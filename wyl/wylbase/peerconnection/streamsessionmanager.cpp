#include "wyl/wylbase/peerconnection/streamsessionmanager.h"

#include "wyl/log/log.h"
#include "wyl/wylbase/peerconnection/mcustreamsession.h"

namespace rtcimp {

std::shared_ptr<StreamSession> StreamSessionManager::GetStreamSession(int type) {
  if (type == mcu) {
    if (!session_) session_ = std::make_shared<McuStreamSession>();
    return session_;
  }
  if (type != peerToPeer) WYL_LOG_OF(this, ERROR) << "Please set a valid StreamSesssionType.";
  return nullptr;
}

}  // namespace rtcimp
