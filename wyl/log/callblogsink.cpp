#include "wyl/log/callblogsink.h"

#include <utility>

namespace rtcimp {

namespace {
thread_local bool onDeliveryThread = false;
}

CallbLogSink& CallbLogSink::Instance() {
  static auto& sink = *new CallbLogSink;  // Lines may still come while the process ends.
  return sink;
}

void CallbLogSink::Start(Listener* listener, const std::string& params, const std::string& header) {
  RTC_DCHECK(!onDeliveryThread);
  webrtc::MutexLock control(&control_);
  end();
  if (!listener || params.empty()) return;

  thread_ = rtc::Thread::Create();
  thread_->SetName("CallbackLogThread", nullptr);
  thread_->Start();
  {
    webrtc::MutexLock lock(&lock_);
    listener_ = listener;
    queue_.push_back(header);
  }
  configureLogLines(params);
  attach(parseLogLevel(params));
}

void CallbLogSink::Stop() {
  if (onDeliveryThread) return forgetListener();  // The next Start or Stop ends the thread.
  webrtc::MutexLock control(&control_);
  end();
}

void CallbLogSink::end() {
  forgetListener();
  thread_.reset();  // Waits for a call that is still running.
  webrtc::MutexLock lock(&lock_);
  delivering_ = false;
}

void CallbLogSink::forgetListener() {
  detach();  // Before taking the lock: a thread that logs holds the facility's lock and waits for this one.
  webrtc::MutexLock lock(&lock_);
  listener_ = nullptr;
  queue_.clear();
}

void CallbLogSink::writeLine(const std::string& line) {
  webrtc::MutexLock lock(&lock_);
  if (queue_.size() == kMaxQueuedLogLines) queue_.pop_front();
  queue_.push_back(line);
  if (std::exchange(delivering_, true)) return;
  thread_->PostTask([this] { DeliverQueued(); });
}

void CallbLogSink::DeliverQueued() {
  onDeliveryThread = true;
  while (true) {
    Listener* listener;
    std::string line;
    {
      webrtc::MutexLock lock(&lock_);
      if (queue_.empty() || !listener_) {
        delivering_ = false;
        return;
      }
      listener = listener_;
      line = std::move(queue_.front());
      queue_.pop_front();
    }
    listener->onCallBackLog(std::move(line));
  }
}

}  // namespace rtcimp
