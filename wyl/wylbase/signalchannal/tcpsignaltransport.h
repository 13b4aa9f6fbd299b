#ifndef WYL_WYLBASE_SIGNALCHANNAL_TCPSIGNALTRANSPORT_H_
#define WYL_WYLBASE_SIGNALCHANNAL_TCPSIGNALTRANSPORT_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "rtc_base/socket.h"
#include "rtc_base/third_party/sigslot/sigslot.h"
#include "wyl/wylbase/signalchannal/signaltransport.h"
#include "wyl/wylbase/signalchannal/streamframes.h"
#include "wyl/wylbase/socket/connector.h"
#include "wyl/wylbase/socket/deliverycount.h"

namespace rtcbase {

class TCPSignalTransport : public SignalTransport, public sigslot::has_slots<> {
 public:
  explicit TCPSignalTransport(Owner& owner) : owner_(&owner) {}

  void connect(const Server& server, const rtc::ProxyInfo& proxy) override;
  void send(const std::vector<std::string>& bodies) override;
  void close() override;
  void abort() override;
  void abortWithProcess(bool isAborted) override;

 private:
  void onConnected(std::unique_ptr<rtc::Socket> socket, const rtc::SocketAddress& server);
  void onReadable(rtc::Socket* socket);
  void onWritable(rtc::Socket* socket);
  void onClosed(rtc::Socket* socket, int error);

  Owner* owner_;  // Null once closed.
  Connector connector_;
  std::unique_ptr<rtc::Socket> socket_;
  FrameReader incoming_;
  DeliveryCount deliveries_;
  uint64_t end_ = 0;  // Of the last frame, in all that the connection gets.
  std::string outgoing_;
  size_t sent_ = 0;  // Of `outgoing_`.
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_TCPSIGNALTRANSPORT_H_
