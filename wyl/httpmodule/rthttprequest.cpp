#include "wyl/rthttprequest.h"

#include <atomic>
#include <utility>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/httpmodule/httpclient.h"
#include "wyl/httpmodule/httpmessage.h"
#include "wyl/resultcode.h"
#include "wyl/thread/postedtasks.h"

namespace rtcbase {
namespace {

class RtHttpRequestImp : public RtHttpRequest, public std::enable_shared_from_this<RtHttpRequestImp> {
 public:
  explicit RtHttpRequestImp(const std::string& userAgent) { request_.userAgent = userAgent; }
  ~RtHttpRequestImp() override { cancel(); }

  std::string host() const override { return get(&HttpRequest::host); }
  void set_host(const std::string& host) override { set(&HttpRequest::host, host); }
  int port() const override { return get(&HttpRequest::port); }
  void set_port(int port) override { set(&HttpRequest::port, port); }
  bool secure() const override { return get(&HttpRequest::secure); }
  void set_secure(bool secure) override { set(&HttpRequest::secure, secure); }
  int timeout() const override { return get(&HttpRequest::timeout); }
  void set_timeout(int milliseconds) override { set(&HttpRequest::timeout, milliseconds); }
  Verb verb() const override { return get(&HttpRequest::verb); }
  void set_verb(Verb verb) override { set(&HttpRequest::verb, verb); }
  std::string path() const override { return get(&HttpRequest::path); }
  void set_path(const std::string& path) override { set(&HttpRequest::path, path); }

  void set_content(const std::string& contentType, const std::string& content) override;
  void set_contentbytes(const std::string& contentType, const void* bytes, int length) override;
  void set_header(const std::string& name, const std::string& value) override;

  int32_t callId() const override { return callId_; }
  void set_callId(int32_t callId) override { callId_ = callId; }
  void* userData() const override { return userData_; }
  void set_userData(void* userData) override { userData_ = userData; }

  int start(Completion completion) override;
  void cancel() override;

  bool isSuccessful() const override;
  int getSCode() const override { return get(&HttpReply::code); }
  std::string response() const override { return get(&HttpReply::body); }
  int failure() const { return get(&HttpReply::failure); }
  void setFile(const HttpFile& file) { set(&HttpRequest::file, file); }
  int respondata(void* buffer, size_t length) const override;
  size_t respondContenLen() const override { return get(&HttpReply::contentLength); }

 private:
  template <typename T>
  T get(T HttpRequest::*member) const {
    webrtc::MutexLock lock(&lock_);
    return request_.*member;
  }
  template <typename T>
  T get(T HttpReply::*member) const {
    webrtc::MutexLock lock(&lock_);
    return reply_.*member;
  }
  template <typename T>
  void set(T HttpRequest::*member, const T& value) {
    webrtc::MutexLock lock(&lock_);
    request_.*member = value;
  }

  /// The content, which can be large, is no longer here afterwards.
  HttpRequest takeRequest();
  void complete(HttpReply reply, rtc::Thread* thread, Completion completion);

  std::atomic<int32_t> callId_{0};
  std::atomic<void*> userData_{nullptr};
  std::atomic<int> exchange_{0};  // 0 before `start`.

  mutable webrtc::Mutex lock_;
  HttpRequest request_ RTC_GUARDED_BY(lock_);
  HttpReply reply_ RTC_GUARDED_BY(lock_);
  bool isCancelled_ RTC_GUARDED_BY(lock_) = false;
  rtcimp::PostedTasks callbacks_{rtcimp::PostedTasks::AtEnd::leaveRunning};
};

void RtHttpRequestImp::set_content(const std::string& contentType, const std::string& content) {
  webrtc::MutexLock lock(&lock_);
  request_.headers.set("Content-Type", contentType);
  request_.content = content;
}

void RtHttpRequestImp::set_contentbytes(const std::string& contentType, const void* bytes, int length) {
  const bool isEmpty = !bytes || length <= 0;
  set_content(contentType, isEmpty ? "" : std::string(static_cast<const char*>(bytes), length));
}

void RtHttpRequestImp::set_header(const std::string& name, const std::string& value) {
  webrtc::MutexLock lock(&lock_);
  request_.headers.add(name, value);
}

int RtHttpRequestImp::start(Completion completion) {
  if (!completion) return WYL_Error_Invalid_Arg;
  const int exchange = HttpClient::newExchange();
  if (int none = 0; !exchange_.compare_exchange_strong(none, exchange)) return WYL_Error_Wrong_Status;
  const bool isRunning = HttpClient::start(
      exchange, takeRequest(),
      [self = weak_from_this(), completion = std::move(completion)](HttpReply reply, rtc::Thread* thread) mutable {
        if (const auto request = self.lock()) request->complete(std::move(reply), thread, std::move(completion));
      });
  return isRunning ? WYL_Success : WYL_Error_Wrong_Status;
}

HttpRequest RtHttpRequestImp::takeRequest() {
  webrtc::MutexLock lock(&lock_);
  std::string content = std::exchange(request_.content, {});
  HttpRequest request = request_;
  request.content = std::move(content);
  return request;
}

void RtHttpRequestImp::complete(HttpReply reply, rtc::Thread* thread, Completion completion) {
  webrtc::MutexLock lock(&lock_);
  if (isCancelled_) return;
  reply_ = std::move(reply);
  callbacks_.post(thread, [self = weak_from_this(), completion = std::move(completion)] {
    if (const auto request = self.lock()) completion(request.get());
  });
}

void RtHttpRequestImp::cancel() {
  if (exchange_ == 0) return;
  webrtc::MutexLock lock(&lock_);
  isCancelled_ = true;
  callbacks_.cancelAll();
  HttpClient::end(exchange_);
}

bool RtHttpRequestImp::isSuccessful() const {
  webrtc::MutexLock lock(&lock_);
  return reply_.isComplete && reply_.code >= 200 && reply_.code < 300;
}

int RtHttpRequestImp::respondata(void* buffer, size_t length) const {
  webrtc::MutexLock lock(&lock_);
  if (!buffer || length == 0 || !reply_.isComplete) return -1;
  reply_.body.copy(static_cast<char*>(buffer), length);
  return 1;
}

}  // namespace

int failureOf(const RtHttpRequest& request) { return static_cast<const RtHttpRequestImp&>(request).failure(); }

void setFile(RtHttpRequest& request, const HttpFile& file) { static_cast<RtHttpRequestImp&>(request).setFile(file); }

std::shared_ptr<RtHttpRequest> RtHttpRequest::Create(const std::string& userAgent) {
  return std::make_shared<RtHttpRequestImp>(userAgent);
}

}  // namespace rtcbase
