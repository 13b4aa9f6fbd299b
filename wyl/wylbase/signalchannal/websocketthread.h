#ifndef WYL_WYLBASE_SIGNALCHANNAL_WEBSOCKETTHREAD_H_
#define WYL_WYLBASE_SIGNALCHANNAL_WEBSOCKETTHREAD_H_

#include <libwebsockets.h>

#include <map>
#include <memory>
#include <string>
#include <utility>

#include "rtc_base/proxy_info.h"
#include "rtc_base/socket_address.h"
#include "rtc_base/thread.h"
#include "wyl/thread/postedtasks.h"

namespace rtcbase {

/// "ws_channel thread", on which libwebsockets serves all WebSocket connections of the process.
class WebSocketThread {
 public:
  static std::shared_ptr<WebSocketThread> Instance();

  WebSocketThread();
  ~WebSocketThread();

  template <typename Task>
  void post(Task&& task) {
    tasks_.post(&thread_, std::forward<Task>(task));
  }

  /// Hears what libwebsockets calls back about one connection, until `LWS_CALLBACK_WSI_DESTROY`. A negative answer ends
  /// the connection.
  class Client {
   public:
    virtual int onEvent(lws_callback_reasons reason, void* data, size_t length) = 0;

   protected:
    ~Client() = default;
  };

  struct Target {
    rtc::SocketAddress server;  ///< Has its address already, unless a proxy is to look it up.
    std::string path;
    bool secure = false;
    rtc::ProxyInfo proxy;  ///< Has its address. None or HTTPS: libwebsockets speaks with no others.
  };

  /// For tasks on the thread. Null when the connection has failed at once.
  lws* connect(const Target& target, Client* client);

 private:
  class Loop;
  lws_vhost* hostFor(const Target& target);

  Loop* const loop_;  // Belongs to the thread.
  rtc::Thread thread_;
  std::map<std::pair<std::string, bool>, lws_vhost*> hosts_;  // By proxy and whether there is TLS.
  rtcimp::PostedTasks tasks_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_WEBSOCKETTHREAD_H_
