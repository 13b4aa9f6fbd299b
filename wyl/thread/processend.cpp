#include "wyl/thread/processend.h"

#include <openssl/ssl.h>
#include <pthread.h>

#include <atomic>
#include <cstdlib>
#include <memory>

#include "rtc_base/event.h"
#include "wyl/global/globalmanager.h"
#include "wyl/thread/threadmanager.h"

namespace rtcimp {
namespace {

/// It takes a tenth of a second, and more on a busy machine. Beyond this something hangs, and the process goes on.
constexpr webrtc::TimeDelta kLongest = webrtc::TimeDelta::Seconds(10);

void destroyRegistry() { GlobalManager::Destroy(ThreadManagerImp::kRegistryName); }

std::atomic<void (*)()> processEnd{destroyRegistry};
std::atomic<bool> isEnding{false};
std::atomic<bool> isForked{false};

/// On "SDKThread". What is already queued on the media engine's threads may use OpenSSL, too.
void end(ThreadManagerImp& threads) {
  processEnd.load()();
  for (rtc::Thread* const thread :
       {threads.getSignalingThread(), threads.getWorkerThread(), threads.getNetworkThread()}) {
    if (thread) thread->BlockingCall([] {});
  }
}

void onExit() {
  if (isFork()) return;
  isEnding = true;
  const auto threads = GlobalManager::Instance().Get<ThreadManagerImp>(ThreadManagerImp::kRegistryName);
  rtc::Thread* const thread = threads ? threads->getSdkThread() : nullptr;
  if (!thread) return;
  if (thread->IsCurrent()) return end(*threads);
  const auto ended = std::make_shared<rtc::Event>();
  thread->PostTask([ended, &manager = *threads] {
    end(manager);
    ended->Set();
  });
  ended->Wait(kLongest);
}

}  // namespace

void watchForProcessEnd() {
  [[maybe_unused]] static const bool isWatching = [] {
    pthread_atfork(nullptr, nullptr, [] { isForked = true; });
    // Where the application has not used OpenSSL before, that never cleans up, and a thread that is late is harmless.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
    OPENSSL_init_ssl(0, nullptr);  // What is registered later runs earlier.
    return std::atexit(onExit) == 0;
  }();
}

void setProcessEnd(void (*end)()) { processEnd = end ? end : destroyRegistry; }

bool isProcessEnding() { return isEnding; }

bool isFork() { return isForked; }

}  // namespace rtcimp
