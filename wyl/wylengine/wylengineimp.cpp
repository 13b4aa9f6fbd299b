#include "wyl/wylengine/wylengineimp.h"

#include "wyl/global/globalmanager.h"
#include "wyl/log/callblogsink.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylcommon/inputcheck.h"

namespace rtcimp {
namespace {

webrtc::Mutex& instanceLock() {
  static auto& lock = *new webrtc::Mutex;
  return lock;
}
WYLEngineImp* instance RTC_GUARDED_BY(instanceLock()) = nullptr;

}  // namespace

WYLEngineImp* WYLEngineImp::Instance() {
  webrtc::MutexLock lock(&instanceLock());
  if (!instance) instance = new WYLEngineImp;
  return instance;
}

WYLEngineImp::WYLEngineImp() { WYL_LOG_OF(this, INFO) << "SDK_VER = " << getVersion(); }

int WYLEngineImp::init(IListener* listener, const std::string& serverUrl, const std::string& token) {
  WYL_LOG_OF(this, INFO) << " listener = " << LoggedObject{listener} << ",severuri = " << serverUrl;
  if (int result = InputPointArgValid(listener)) return result;
  if (int result = InputStringArgValid(token)) return result;
  if (!bindThreads()) return WYL_Error_Invalid_Arg;

  replaceListener(listener);
  return onWorkThread([&] { return loginWithToken(serverUrl, token); });
}

bool WYLEngineImp::bindThreads() {
  ThreadManager* const threads = ThreadManagerImp::Instance();
  initModule(threads->getSdkThread(), threads->getSignalThread());
  return getWorkThread() && getSignalThread();
}

int WYLEngineImp::loginWithToken(const std::string& serverUrl, const std::string& token) {
  serverUrl_ = serverUrl;
  token_ = token;
  working_ = true;
  notify([](IListener& listener) { listener.onInitResult(WYL_Success); });
  return WYL_Success;
}

int WYLEngineImp::uninit() {
  WYL_LOG_OF(this, INFO) << "WYLEngineImp begin...";
  if (!working_.exchange(false)) {
    WYL_LOG_OF(this, WARNING) << "WYLEngine is already uninitialized.";
    return WYL_Success;
  }
  replaceListener(nullptr);
  uninitModule();
  GlobalManager::Destroy();
  token_.clear();
  WYL_LOG_OF(this, INFO) << "WYLEngineImp end.";
  return WYL_Success;
}

void WYLEngineImp::release() {
  uninit();
  CallbLogSink::Instance().Stop();
  {
    webrtc::MutexLock lock(&instanceLock());
    instance = nullptr;
  }
  delete this;
}

}  // namespace rtcimp

namespace qelv::wyl {

IWYLEngine* IWYLEngine::Instance() { return rtcimp::WYLEngineImp::Instance(); }

}  // namespace qelv::wyl
