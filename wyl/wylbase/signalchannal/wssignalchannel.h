#ifndef WYL_WYLBASE_SIGNALCHANNAL_WSSIGNALCHANNEL_H_
#define WYL_WYLBASE_SIGNALCHANNAL_WSSIGNALCHANNEL_H_

#include <memory>
#include <string>
#include <vector>

#include "rtc_base/thread.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/signalchannal/signalchannel.h"
#include "wyl/wylbase/signalchannal/websocketthread.h"
#include "wyl/wylbase/socket/namelookup.h"

namespace rtcbase {

/// Each frame body is one binary message.
class WSSignalChannel : public SignalChannel {
 public:
  explicit WSSignalChannel(Owner& owner) : owner_(owner) {}

  void connect(const Server& server, const rtc::ProxyInfo& proxy) override;
  void send(std::vector<std::string> bodies) override;
  void close() override;

 private:
  class Link;

  /// Who has to be reached first: the proxy or the server.
  rtc::SocketAddress& peer();
  void tryNext();
  void dropLink();

  void onConnected();
  void onClosed();

  Owner& owner_;
  rtc::Thread* const thread_ = rtc::Thread::Current();
  const std::shared_ptr<WebSocketThread> libwebsockets_ = WebSocketThread::Instance();
  WebSocketThread::Target target_;

  NameLookUp lookUp_;
  std::vector<rtc::IPAddress> untried_;  // The next one last.
  std::shared_ptr<Link> link_;
  rtcimp::PostedTasks tasks_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_WSSIGNALCHANNEL_H_
