#include "wyl/wylcommon/module/moduleinternal.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

constexpr int kDelivery = -1;  // Timer.
constexpr webrtc::TimeDelta kUsualCallback = webrtc::TimeDelta::Seconds(3);

/// The name of a type as programmers write it.
std::string readable(const char* name) {
  int status = 0;
  const std::unique_ptr<char, decltype(&std::free)> text(abi::__cxa_demangle(name, nullptr, nullptr, &status),
                                                         &std::free);
  return text ? text.get() : name;
}

/// `listener` is that of the callback that runs, if there is one.
void logSlowCallback(const char* listener) {
  if (!listener) return;
  WYL_LOG(WARNING) << "a callback of " << readable(listener) << " has not returned for " << kUsualCallback.seconds()
                   << " s, and others wait for it. It must not wait for another one, as for the result of a join, nor "
                      "for a thread that ends something here or takes a listener away.";
}

}  // namespace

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
  rtc::Thread* const workThread = workThread_;
  if (!signalThread || signalThread->IsCurrent() || (workThread && workThread->IsCurrent())) return;
  PostedTasks alarm;
  alarm.postDelayed(kDelivery, workThread, kUsualCallback, [] { logSlowCallback(RunningCallback::running_); });
  callbacks.waitForRunning();
}

void ModuleInternal::OnThreadDestroyedSignal(rtc::Thread* thread) {
  WYL_LOG_OF(this, VERBOSE) << "destroyedThread=" << LoggedObject{thread};
  webrtc::MutexLock lock(&lock_);
  if (signalThread_ == thread) signalThread_ = nullptr;
  if (workThread_ == thread) workThread_ = nullptr;
}

void ModuleInternal::expectDelivery() {
  const auto isDelivered = std::make_shared<std::atomic<bool>>(false);
  tasks_.post(getSignalThread(), [isDelivered] { *isDelivered = true; });
  tasks_.postDelayed(kDelivery, getWorkThread(), kUsualCallback, [isDelivered] {
    if (!*isDelivered) logSlowCallback(RunningCallback::running_);
  });
}

}  // namespace rtcimp
