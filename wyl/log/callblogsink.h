#ifndef WYL_LOG_CALLBLOGSINK_H_
#define WYL_LOG_CALLBLOGSINK_H_

#include <deque>
#include <memory>
#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/iwylengine.h"
#include "wyl/log/logsink.h"

namespace rtcimp {

/// Hands log lines to the application's listener, one by one, on a thread of its own. Threads that log only queue.
class CallbLogSink : public LogSink {
 public:
  using Listener = qelv::wyl::IWYLEngine::ILogListener;

  /// Lines that wait for a slow listener. Beyond that the oldest is dropped.
  static constexpr size_t kMaxQueuedLogLines = 5120;

  static CallbLogSink& Instance();

  /// Replaces a running trace. `header` is delivered before the first line. Without a listener or level words the trace
  /// only ends. Not to be called from the listener.
  void Start(Listener* listener, const std::string& params, const std::string& header);

  /// The listener gets nothing after this returns; from inside the listener, nothing after the current call.
  void Stop();

  void writeLine(const std::string& line) override;

 private:
  void end() RTC_EXCLUSIVE_LOCKS_REQUIRED(control_);
  void forgetListener();
  void DeliverQueued();

  webrtc::Mutex control_;                // Serialises Start and Stop; never taken on `thread_`.
  std::unique_ptr<rtc::Thread> thread_;  // Changes only while the sink is detached.

  webrtc::Mutex lock_;
  Listener* listener_ RTC_GUARDED_BY(lock_) = nullptr;
  std::deque<std::string> queue_ RTC_GUARDED_BY(lock_);
  bool delivering_ RTC_GUARDED_BY(lock_) = false;
};

}  // namespace rtcimp

#endif  // WYL_LOG_CALLBLOGSINK_H_
