#ifndef WYL_THREAD_THREADMANAGER_H_
#define WYL_THREAD_THREADMANAGER_H_

#include <memory>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {

/// The kit's long-lived threads. They belong to the manager and end with it: when the engine is released, not before,
/// since a call may be on its way to them while another thread ends the rest.
///
/// Blocking calls go one way only: from the application's threads and "SignalThread" to "SDKThread", from there to "rtc
/// signaling_thread", then "rtc worker_thread", then "rtc network_thread". Everything upward is posted.
class ThreadManager {
 public:
  virtual ~ThreadManager() = default;

  /// "SignalThread", on which listeners are called; made by the first request.
  virtual rtc::Thread* newSignalThread() = 0;
  virtual rtc::Thread* getSignalThread() = 0;

  /// Whether there are all of them: a process may have too few descriptors left.
  virtual bool isComplete() = 0;

  /// "SDKThread": the state of the engine, of rooms, modules and sessions.
  virtual rtc::Thread* getSdkThread() = 0;

  /// The media engine's own threads.
  virtual rtc::Thread* getSignalingThread() = 0;
  virtual rtc::Thread* getWorkerThread() = 0;
  virtual rtc::Thread* getNetworkThread() = 0;
};

/// A getter answers null for a thread that the system refused to start.
class ThreadManagerImp : public ThreadManager {
 public:
  static constexpr char kRegistryName[] = "ThreadManagerImp";

  /// The process's manager, made by the first call. Lives until the global registry is destroyed, which must not happen
  /// on one of its threads.
  static ThreadManager* Instance();

  ThreadManagerImp();
  ~ThreadManagerImp() override;

  rtc::Thread* newSignalThread() override;
  bool isComplete() override;
  rtc::Thread* getSignalThread() override { return newSignalThread(); }
  rtc::Thread* getSdkThread() override { return sdkThread_.get(); }
  rtc::Thread* getSignalingThread() override { return signalingThread_.get(); }
  rtc::Thread* getWorkerThread() override { return workerThread_.get(); }
  rtc::Thread* getNetworkThread() override { return networkThread_.get(); }

 private:
  std::unique_ptr<rtc::Thread> start(const char* name) const;
  rtc::Thread* startedSignalThread();

  const std::unique_ptr<rtc::Thread> sdkThread_;
  const std::unique_ptr<rtc::Thread> signalingThread_;
  const std::unique_ptr<rtc::Thread> workerThread_;
  const std::unique_ptr<rtc::Thread> networkThread_;

  webrtc::Mutex lock_;
  std::unique_ptr<rtc::Thread> signalThread_ RTC_GUARDED_BY(lock_);
};

}  // namespace rtcimp

#endif  // WYL_THREAD_THREADMANAGER_H_
