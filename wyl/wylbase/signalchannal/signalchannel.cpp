#include "wyl/wylbase/signalchannal/signalchannel.h"

#include "rtc_base/thread.h"

namespace rtcbase {

void CloseChannel::operator()(SignalChannel* channel) const {
  channel->close();
  rtc::Thread::Current()->PostTask([channel = std::unique_ptr<SignalChannel>(channel)] {});
}

}  // namespace rtcbase
