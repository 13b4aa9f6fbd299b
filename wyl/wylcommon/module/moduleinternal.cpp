#include "wyl/wylcommon/module/moduleinternal.h"

#include "wyl/log/log.h"

namespace rtcimp {

ModuleInternal::~ModuleInternal() { WYL_LOG_OF(this, VERBOSE); }

void ModuleInternal::initModule(rtc::Thread* workThread, rtc::Thread* signalThread) {
  webrtc::MutexLock lock(&lock_);
  if (workThread_ || signalThread_) return;
  workThread_ = workThread ? workThread : signalThread;
  signalThread_ = signalThread;
  WYL_LOG(VERBOSE) << "sdk threads: workThread=" << LoggedObject{workThread_}
                   << ",signalThread=" << LoggedObject{signalThread_};
}

void ModuleInternal::uninitModule() {
  WYL_LOG_OF(this, INFO);
  {
    webrtc::MutexLock lock(&lock_);
    workThread_ = nullptr;
    signalThread_ = nullptr;
  }
  tasks_.cancelAll();
  callbacks_.cancelAll();
  results_.cancelAll();
}

rtc::Thread* ModuleInternal::getSignalThread() const {
  webrtc::MutexLock lock(&lock_);
  return signalThread_;
}

void ModuleInternal::waitForRunning(const PostedTasks& callbacks) const {
  const rtc::Thread* const signalThread = getSignalThread();
  const rtc::Thread* const workThread = workThread_;
  if (!signalThread || signalThread->IsCurrent() || (workThread && workThread->IsCurrent())) return;
  callbacks.waitForRunning();
}

void ModuleInternal::OnThreadDestroyedSignal(rtc::Thread* thread) {
  WYL_LOG_OF(this, VERBOSE) << "destroyedThread=" << LoggedObject{thread};
  webrtc::MutexLock lock(&lock_);
  if (signalThread_ == thread) signalThread_ = nullptr;
  if (workThread_ == thread) workThread_ = nullptr;
}

}  // namespace rtcimp
