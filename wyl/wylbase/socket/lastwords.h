#ifndef WYL_WYLBASE_SOCKET_LASTWORDS_H_
#define WYL_WYLBASE_SOCKET_LASTWORDS_H_

#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <thread>

#include "rtc_base/event.h"
#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"

namespace rtcbase {

/// Sees to it that servers get what was sent last, also when the application ends behind it. From any thread.
class LastWords {
 public:
  /// When the kit shuts down, it waits for what is still on its way, a few seconds at most.
  static std::shared_ptr<LastWords> Instance();

  LastWords();
  ~LastWords();

  LastWords(const LastWords&) = delete;
  LastWords& operator=(const LastWords&) = delete;

  /// Sends the rest, and closes a TCP connection once the server has done so, too. A connection that is closed while
  /// something unread waits, or comes later, is reset, and the server may lose what it has not read yet. `descriptor`
  /// is still the caller's to close.
  void close(int descriptor, std::string unsent);

  /// Something that will be closed here. It is on its way for as long as this is held.
  class Hold;
  std::shared_ptr<Hold> hold();

 private:
  struct Connection {
    int descriptor;
    std::string unsent;
    int64_t endsAt;
  };
  struct Holders {
    webrtc::Mutex lock;
    int count RTC_GUARDED_BY(lock) = 0;
    rtc::Event none{/*manual_reset=*/true, /*initially_signaled=*/true};
    LastWords* lastWords RTC_GUARDED_BY(lock);  // Null when it waits no longer.
  };
  static bool isOver(Connection& connection);
  void work();

  const std::shared_ptr<Holders> holders_ = std::make_shared<Holders>();  // Which may outlive this.

  webrtc::Mutex lock_;
  std::list<Connection> connections_ RTC_GUARDED_BY(lock_);
  bool isWorking_ RTC_GUARDED_BY(lock_) = false;
  std::thread thread_ RTC_GUARDED_BY(lock_);  // While there are any.
};

class LastWords::Hold {
 public:
  explicit Hold(std::shared_ptr<Holders> holders);
  ~Hold();
  void close(int descriptor);

 private:
  const std::shared_ptr<Holders> holders_;
};

}  // namespace rtcbase

#endif  // WYL_WYLBASE_SOCKET_LASTWORDS_H_
