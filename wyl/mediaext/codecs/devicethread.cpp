#include "wyl/mediaext/codecs/devicethread.h"

#include <atomic>

#include "rtc_base/event.h"
#include "rtc_base/platform_thread.h"
#include "wyl/mediaext/codecs/videodevice.h"

namespace rtcimp {

struct DeviceThread::Shared {
  std::function<void()> work;  // Belongs to the thread from `given` to `done`.
  rtc::Event given, done;
  std::atomic<bool> isOver = false;
};

DeviceThread::DeviceThread() : shared_(std::make_shared<Shared>()) {
  rtc::PlatformThread::SpawnDetached(
      [shared = shared_] {
        while (true) {
          shared->given.Wait(rtc::Event::kForever, rtc::Event::kForever);
          if (shared->isOver) return;
          shared->work();
          shared->work = nullptr;
          shared->done.Set();
        }
      },
      "VideoDevice");
}

DeviceThread::~DeviceThread() {
  shared_->isOver = true;
  shared_->given.Set();
}

bool DeviceThread::wait(std::function<void()> work, webrtc::TimeDelta longest) {
  if (isLate_) return false;
  shared_->work = std::move(work);
  shared_->given.Set();
  isLate_ = !shared_->done.Wait(longest);
  if (isLate_) UseVideoDevice(nullptr);  // It would hold up every video that begins.
  return !isLate_;
}

}  // namespace rtcimp
