#ifndef WYL_WYLCOMMON_MODULEINTERNAL_H_
#define WYL_WYLCOMMON_MODULEINTERNAL_H_

#include <atomic>
#include <type_traits>
#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/thread/postedtasks.h"

namespace rtcimp {

/// Base of everything that works on "SDKThread" and calls a listener on "SignalThread": the engine, a room, its
/// modules.
class ModuleInternal {
 public:
  ModuleInternal() = default;
  virtual ~ModuleInternal();

  ModuleInternal(const ModuleInternal&) = delete;
  ModuleInternal& operator=(const ModuleInternal&) = delete;

  /// Binds both threads; the first binding stays until `uninitModule`. Without a work thread the signal thread does
  /// both.
  void initModule(rtc::Thread* workThread, rtc::Thread* signalThread);

  /// Nothing that was posted before starts after this returns. The module can be bound again.
  void uninitModule();

  rtc::Thread* getWorkThread() const { return workThread_; }
  rtc::Thread* getSignalThread() const;

  /// Forgets a thread that goes away.
  virtual void OnThreadDestroyedSignal(rtc::Thread* thread);

 protected:
  /// Runs the body of a public call on the work thread and gives back its result; runs it right here on that thread, or
  /// when none is bound.
  template <typename Body>
  std::invoke_result_t<Body> onWorkThread(Body&& body) const {
    rtc::Thread* const thread = workThread_;
    if (!thread || thread->IsCurrent()) return std::forward<Body>(body)();
    return thread->BlockingCall(std::forward<Body>(body));
  }

  mutable webrtc::Mutex lock_;  // Never held while a listener runs.
  rtc::Thread* signalThread_ RTC_GUARDED_BY(lock_) = nullptr;

  PostedTasks tasks_;                                        // Work of the module itself.
  PostedTasks callbacks_{PostedTasks::AtEnd::leaveRunning};  // Calls of the listener: they know nothing of the module.

 private:
  std::atomic<rtc::Thread*> workThread_{nullptr};
};

/// Adds the listener. Every callback goes through `notify`, so that "no listener" and "listener replaced" are decided
/// in one place.
template <typename Listener>
class ModuleWithListener : public ModuleInternal {
 protected:
  /// No callback to the earlier listener starts after this returns.
  void replaceListener(Listener* listener) {
    webrtc::MutexLock lock(&lock_);
    listener_ = listener;
    callbacks_.cancelAll();
  }

  /// Calls the listener of this moment on the signal thread. `call` carries copies of what it passes on: capture them
  /// as
  /// `[text = text]`, since what a plain `[text]` copies from a const reference can never be moved again.
  template <typename Call>
  void notify(Call&& call) {
    webrtc::MutexLock lock(&lock_);
    if (!listener_ || !signalThread_) return;
    callbacks_.post(signalThread_, [listener = listener_, call = std::forward<Call>(call)] { call(*listener); });
  }

 private:
  Listener* listener_ RTC_GUARDED_BY(lock_) = nullptr;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULEINTERNAL_H_
