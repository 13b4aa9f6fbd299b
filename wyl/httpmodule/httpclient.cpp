#include "wyl/httpmodule/httpclient.h"

#include <atomic>
#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/global/globalmanager.h"
#include "wyl/thread/usablethread.h"
#include "wyl/wylcommon/options/rtcoption.h"

namespace rtcbase {
namespace {

/// Where requests find the client. It cannot go while one of them holds the lock.
struct Door {
  webrtc::Mutex lock;
  HttpClient* client RTC_GUARDED_BY(lock) = nullptr;
};

Door& door() {
  static auto& door = *new Door;
  return door;
}

}  // namespace

int HttpClient::newExchange() {
  static std::atomic<int> last{0};
  return ++last;
}

bool HttpClient::start(int exchange, HttpRequest request, Done done) {
  auto& registry = rtcimp::GlobalManager::Instance();
  const auto threads = registry.GetOrCreate<rtcimp::ThreadManagerImp>(rtcimp::ThreadManagerImp::kRegistryName);
  std::shared_ptr<HttpClient> made;  // Let go after the lock, which its destructor takes.
  webrtc::MutexLock lock(&door().lock);
  if (!door().client || door().client->threads_ != threads) {
    made = registry.CreateShared<HttpClient>("rtcbase::HttpClient", threads);
    door().client = made.get();
  }
  return door().client->run(exchange, std::move(request), std::move(done));
}

void HttpClient::end(int exchange) {
  webrtc::MutexLock lock(&door().lock);
  HttpClient* const client = door().client;
  if (!client) return;
  client->tasks_.post(client->threads_->getSdkThread(), [client, exchange] { client->exchanges_.erase(exchange); });
}

HttpClient::HttpClient(std::shared_ptr<rtcimp::ThreadManagerImp> threads) : threads_(std::move(threads)) {}

HttpClient::~HttpClient() {
  {
    webrtc::MutexLock lock(&door().lock);
    if (door().client == this) door().client = nullptr;
  }
  tasks_.cancelAll();
  rtcimp::callOn(threads_->getSdkThread(), [this] {
    exchanges_.clear();
    idle_.clear();
  });
}

bool HttpClient::run(int exchange, HttpRequest request, Done done) {
  rtc::Thread* const thread = threads_->getSdkThread();
  rtc::Thread* const caller = thread && thread->IsCurrent() ? thread : threads_->getSignalThread();
  if (!rtcimp::isUsable(thread) || !caller) return false;
  tasks_.post(thread, [this, exchange, caller, request = std::move(request), done = std::move(done)]() mutable {
    auto finish = [this, exchange, caller, done = std::move(done)](HttpReply reply) mutable {
      exchanges_.erase(exchange);
      std::move(done)(std::move(reply), caller);
    };
    exchanges_[exchange] = std::make_unique<HttpExchange>(std::move(request), idle_, cache(), std::move(finish));
    exchanges_[exchange]->start();
  });
  return true;
}

HttpCache* HttpClient::cache() {
  const std::string folder = rtcimp::RTCOption::Instance()->getTempDir();
  if (!cache_ && !folder.empty()) cache_ = std::make_unique<HttpCache>(folder + "/httpcache");
  return cache_.get();
}

}  // namespace rtcbase
