#include "wyl/wylbase/signalchannal/signaltransport.h"

#include "rtc_base/thread.h"

namespace rtcbase {

void CloseTransport::operator()(SignalTransport* transport) const {
  transport->close();
  rtc::Thread::Current()->PostTask([transport = std::unique_ptr<SignalTransport>(transport)] {});
}

}  // namespace rtcbase
