#ifndef WYL_WYLCOMMON_MODULE_MODULEINTERNAL_H_
#define WYL_WYLCOMMON_MODULE_MODULEINTERNAL_H_

#include <atomic>
#include <concepts>
#include <tuple>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/resultcode.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/thread/processend.h"
#include "wyl/thread/shownpicture.h"
#include "wyl/wylcommon/module/textbytes.h"

namespace rtcimp {

/// Base of everything that works on "SDKThread" and calls a listener on "SignalThread": the engine, a room, its
/// modules. Whoever posts work of its own is destroyed on "SDKThread", as rooms are with their modules: no task may
/// find the derived part gone.
class ModuleInternal {
 public:
  ModuleInternal() = default;
  ModuleInternal(rtc::Thread* workThread, rtc::Thread* signalThread) { initModule(workThread, signalThread); }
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

  /// About how much this thread has given callbacks to carry, since it began.
  static size_t bytesForCallbacks() { return bytesForCallbacks_; }

 protected:
  /// Runs the body of a public call on the work thread and gives back its result; runs it right here on that thread, or
  /// when none is bound. A fork of the process has no such thread: there, calls answer 1015 or nothing.
  template <typename Body>
  std::invoke_result_t<Body> onWorkThread(Body&& body) const {
    using Result = std::invoke_result_t<Body>;
    if constexpr (std::is_same_v<Result, int>) {
      if (isFork()) return WYL_Error_Wrong_Status;
    } else {
      if (isFork()) return Result();
    }
    rtc::Thread* const thread = workThread_;
    if (!thread || thread->IsCurrent()) return std::forward<Body>(body)();
    return thread->BlockingCall(std::forward<Body>(body));
  }

  /// The same for calls that may come from within a picture. From there, the body runs right after it, and the call
  /// answers 0: the work thread may be waiting for the end of that picture.
  template <typename Body>
  int afterPicture(Body body) {
    if (!ShownPicture::isHere()) return onWorkThread(std::move(body));
    tasks_.post(workThread_, std::move(body));
    return WYL_Success;
  }

  /// The application may wait for what was posted to the signal thread just now. When a callback of its own does so,
  /// everything waits for ever: the log says so after a while.
  void expectDelivery();

  /// While an application's callback runs. `listener` is the name of its type.
  class RunningCallback {
   public:
    explicit RunningCallback(const char* listener) { running_ = listener; }
    ~RunningCallback() { running_ = nullptr; }

   private:
    friend class ModuleInternal;
    static inline std::atomic<const char*> running_{nullptr};
  };

  /// For threads of the application. On those of the kit it does nothing, since a callback may be waiting for them.
  void waitForRunning(const PostedTasks& callbacks) const;

  mutable webrtc::Mutex lock_;  // Never held while a listener runs.
  rtc::Thread* signalThread_ RTC_GUARDED_BY(lock_) = nullptr;

  static inline thread_local size_t bytesForCallbacks_ = 0;

  PostedTasks tasks_;  // Work of the module itself, for the work thread.
  // Calls of the listener, which know nothing of the module: news, and the results that its calls were promised.
  PostedTasks callbacks_{PostedTasks::AtEnd::leaveRunning};
  PostedTasks results_{PostedTasks::AtEnd::leaveRunning};

 private:
  std::atomic<rtc::Thread*> workThread_{nullptr};
};

/// Adds the listener. Every callback goes through `notify`, so that "no listener" and "listener replaced" are decided
/// in one place.
template <typename Listener>
class ModuleWithListener : public ModuleInternal {
 protected:
  using ModuleInternal::ModuleInternal;

  /// No callback to the earlier listener starts after this returns, and none runs: see `waitForRunning`. The same one
  /// again misses nothing.
  void replaceListener(Listener* listener) {
    {
      webrtc::MutexLock lock(&lock_);
      if (std::exchange(listener_, listener) != listener) {
        callbacks_.cancelAll();
        results_.cancelAll();
      }
    }
    waitForRunning(callbacks_);
    waitForRunning(results_);
  }

  /// Calls the listener of this moment on the signal thread. `call` carries copies of what it passes on. Capture them
  /// as `[text = text]`: what a plain `[text]` copies from a const reference can never be moved again. `bytes`: of what
  /// the call refers to.
  template <std::invocable<Listener&> Call>
  void notify(Call&& call, size_t bytes = 0) {
    postTo(callbacks_, std::forward<Call>(call), bytes);
  }

  /// The short form for a callback that takes values: `notify(&IListener::onText, text)`. Overloaded callbacks are told
  /// apart by their parameters: `notify<const User&>(&IListener::onLeave, user)`.
  template <typename... Parameters, typename... Arguments>
  void notify(void (Listener::*callback)(Parameters...), Arguments&&... arguments) {
    const size_t bytes = (textBytes(arguments) + ... + 0);
    postTo(callbacks_, bound(callback, std::forward<Arguments>(arguments)...), bytes);
  }

  /// The same for the one result of a call that was accepted.
  template <typename... Parameters, typename... Arguments>
  void notifyResult(void (Listener::*callback)(Parameters...), Arguments&&... arguments) {
    postTo(results_, bound(callback, std::forward<Arguments>(arguments)...));
    expectDelivery();
  }

 private:
  template <typename... Parameters, typename... Arguments>
  static auto bound(void (Listener::*callback)(Parameters...), Arguments&&... arguments) {
    static_assert((!std::is_pointer_v<Parameters> && ...), "What it points to may be gone when the callback runs.");
    return [callback, copies = std::tuple<std::decay_t<Parameters>...>(std::forward<Arguments>(arguments)...)](
               Listener& listener) {
      std::apply([&](const auto&... values) { (listener.*callback)(values...); }, copies);
    };
  }

  /// Less than that in memory. But each takes the application time, and others wait behind it to be heard.
  static constexpr size_t kPlaceInQueue = 1000;

  template <typename Call>
  void postTo(PostedTasks& tasks, Call&& call, size_t bytesBesideIt = 0) {
    webrtc::MutexLock lock(&lock_);
    if (!listener_ || !signalThread_) return;
    bytesForCallbacks_ += kPlaceInQueue + sizeof(call) + bytesBesideIt;
    tasks.post(signalThread_, [listener = listener_, call = std::forward<Call>(call)] {
      if (isProcessEnding()) return;  // The listener may have gone with `main`.
      const RunningCallback running(typeid(Listener).name());
      call(*listener);
    });
  }

  Listener* listener_ RTC_GUARDED_BY(lock_) = nullptr;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_MODULEINTERNAL_H_
