#ifndef WYL_WYLBASE_SIGNALCHANNAL_WSSIGNALTRANSPORT_H_
#define WYL_WYLBASE_SIGNALCHANNAL_WSSIGNALTRANSPORT_H_

#include <memory>
#include <string>
#include <vector>

#include "rtc_base/thread.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/signalchannal/signaltransport.h"
#include "wyl/wylbase/signalchannal/websocketthread.h"
#include "wyl/wylbase/socket/connector.h"

namespace rtcbase {

/// Each frame body is one binary message.
class WSSignalTransport : public SignalTransport {
 public:
  explicit WSSignalTransport(Owner& owner) : owner_(owner) {}

  void connect(const Server& server, const rtc::ProxyInfo& proxy) override;
  void send(const std::vector<std::string>& bodies) override;
  void close() override;
  void abort() override;
  void abortWithProcess(bool isAborted) override;

 private:
  class Link;

  void shakeHands(std::unique_ptr<rtc::Socket> socket);
  void onConnected();

  Owner& owner_;
  rtc::Thread* const thread_ = rtc::Thread::Current();
  const std::shared_ptr<WebSocketThread> libwebsockets_ = WebSocketThread::Instance();
  WebSocketThread::Target target_;
  rtc::SocketAddress server_;  // Has its address unless a proxy has looked it up.

  Connector connector_;
  std::shared_ptr<Link> link_;
  rtcimp::PostedTasks tasks_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_WSSIGNALTRANSPORT_H_
