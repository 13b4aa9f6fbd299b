#include "wyl/wylengine/lateshutdown.h"

#include <thread>
#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread.h"
#include "rtc_base/thread_annotations.h"

namespace rtcimp {
namespace {

struct Late {
  webrtc::Mutex lock;
  std::thread thread RTC_GUARDED_BY(lock);
};

Late& late() {
  static auto& late = *new Late;  // Whoever ends the process in the middle of a shutdown need not wait.
  return late;
}

bool isOnKitThread() { return rtc::Thread::Current() != nullptr; }

}  // namespace

void shutDownFromAnywhere(std::function<void()> shutDown) {
  if (!isOnKitThread()) {
    waitForLateShutDown();
    return shutDown();
  }
  webrtc::MutexLock lock(&late().lock);
  late().thread = std::thread([shutDown = std::move(shutDown), before = std::move(late().thread)]() mutable {
    if (before.joinable()) before.join();
    shutDown();
  });
}

bool waitForLateShutDown() {
  webrtc::MutexLock lock(&late().lock);
  if (!late().thread.joinable()) return true;
  if (isOnKitThread()) return false;
  late().thread.join();
  return true;
}

}  // namespace rtcimp
