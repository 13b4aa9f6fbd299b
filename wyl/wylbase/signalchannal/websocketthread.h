#ifndef WYL_WYLBASE_SIGNALCHANNAL_WEBSOCKETTHREAD_H_
#define WYL_WYLBASE_SIGNALCHANNAL_WEBSOCKETTHREAD_H_

#include <libwebsockets.h>

#include <memory>
#include <string>
#include <utility>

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
    std::string host;  ///< As in a URL.
    int port = 0;
    std::string path;
    bool secure = false;
  };

  /// For tasks on the thread. Speaks with the server over a connection that stands already, and that is still the
  /// caller's to close. Null when that has failed at once.
  lws* connect(const Target& target, int connection, Client* client);

 private:
  class Loop;
  lws_vhost* hostFor(bool secure);

  Loop* const loop_;  // Belongs to the thread.
  rtc::Thread thread_;
  lws_vhost* hosts_[2] = {};  // Without TLS and with it.
  rtcimp::PostedTasks tasks_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SIGNALCHANNAL_WEBSOCKETTHREAD_H_
