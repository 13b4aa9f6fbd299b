#include "wyl/httpmodule/httpclient.h"

#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/global/globalmanager.h"
#include "wyl/thread/threadmanager.h"

namespace rtcbase {

/// Leads to "SDKThread" for as long as the client is there. Requests keep it and may outlive both.
class HttpClient::Entrance {
 public:
  explicit Entrance(rtc::Thread* thread) : thread_(thread) {}

  template <typename Task>
  void post(Task&& task) {
    webrtc::MutexLock lock(&lock_);
    if (thread_) tasks_.post(thread_, std::forward<Task>(task));
  }

  /// Nothing that was posted starts any more.
  rtc::Thread* close() {
    webrtc::MutexLock lock(&lock_);
    tasks_.cancelAll();
    return std::exchange(thread_, nullptr);
  }

 private:
  webrtc::Mutex lock_;
  rtc::Thread* thread_ RTC_GUARDED_BY(lock_);
  rtcimp::PostedTasks tasks_;
};

std::shared_ptr<HttpClient> HttpClient::Instance() {
  return rtcimp::GlobalManager::Instance().GetOrCreate<HttpClient>("rtcbase::HttpClient");
}

// Asking for the threads here has the registry destroy them later.
HttpClient::HttpClient()
    : entrance_(std::make_shared<Entrance>(rtcimp::ThreadManagerImp::Instance()->getSdkThread())) {}

HttpClient::~HttpClient() {
  rtc::Thread* const thread = entrance_->close();
  if (!thread) return;
  thread->BlockingCall([this] {
    exchanges_.clear();
    idle_.clear();
  });
}

std::function<void()> HttpClient::start(HttpRequest request, HttpExchange::Done done) {
  const int id = ++lastId_;
  entrance_->post([this, id, request = std::move(request), done = std::move(done)]() mutable {
    auto finish = [this, id, done = std::move(done)](HttpReply reply) mutable {
      exchanges_.erase(id);
      std::move(done)(std::move(reply));
    };
    exchanges_[id] = std::make_unique<HttpExchange>(std::move(request), idle_, std::move(finish));
    exchanges_[id]->start();
  });
  return [this, id, entrance = entrance_] { entrance->post([this, id] { exchanges_.erase(id); }); };
}

}  // namespace rtcbase
