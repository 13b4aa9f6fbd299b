#ifndef WYL_WYLBASE_SIGNALCHANNAL_UDPSIGNALTRANSPORT_H_
#define WYL_WYLBASE_SIGNALCHANNAL_UDPSIGNALTRANSPORT_H_

#include <ikcp.h>

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "rtc_base/socket.h"
#include "rtc_base/third_party/sigslot/sigslot.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/signalchannal/signaltransport.h"
#include "wyl/wylbase/signalchannal/streamframes.h"
#include "wyl/wylbase/socket/namelookup.h"

namespace rtcbase {

/// Frames over UDP, which KCP makes reliable: each is one message of it. No proxy can carry them, so they always go
/// directly. Every transport begins with a new state of KCP, as a server that sees a new port does.
class UDPSignalTransport : public SignalTransport, public sigslot::has_slots<> {
 public:
  /// The longest body that the service takes.
  static constexpr size_t kLongestBody = INT16_MAX - 2;

  explicit UDPSignalTransport(Owner& owner);

  /// It is connected as soon as the server has an address: nothing says whether anybody is there.
  void connect(const Server& server, const rtc::ProxyInfo& proxy) override;
  void send(const std::vector<std::string>& bodies) override;
  void close() override;
  void abort() override { close(); }                     // `delivered` is always up to date.
  void abortWithProcess(bool /*isAborted*/) override {}  // It always is.

 private:
  struct Release {
    void operator()(ikcpcb* kcp) const { ikcp_release(kcp); }
  };
  static int sendDatagram(const char* bytes, int size, ikcpcb* kcp, void* transport);

  void open(const rtc::SocketAddress& server);
  void onReadable(rtc::Socket* socket);
  void readMessages();
  void countDeliveries();

  /// Lets KCP send, acknowledge and repeat every 10 ms until it has nothing left to do.
  void work();
  void wakeUp();

  Owner* owner_;  // Null once closed.
  NameLookUp lookUp_;
  std::unique_ptr<rtc::Socket> socket_;
  const std::unique_ptr<ikcpcb, Release> kcp_;
  bool isAwake_ = false;
  std::vector<char> datagram_;
  std::string message_;
  FrameReader incoming_;

  uint32_t segments_ = 0;      // Given to KCP, as it numbers them.
  std::deque<uint32_t> ends_;  // After the last segment of each body that was not delivered yet.
  rtcimp::PostedTasks tasks_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_UDPSIGNALTRANSPORT_H_
