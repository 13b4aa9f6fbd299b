#include "wyl/wylengine/wylengineimp.h"

#include <json/json.h>

#include <utility>

#include "wyl/global/globalmanager.h"
#include "wyl/log/callblogsink.h"
#include "wyl/log/log.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylbase/socket/proxysetting.h"
#include "wyl/wylcommon/capabilitytable.h"
#include "wyl/wylcommon/inputcheck.h"
#include "wyl/wylcommon/rtcoption.h"
#include "wyl/wylengine/lateshutdown.h"

namespace rtcimp {
namespace {

using qelv::wyl::User;

constexpr webrtc::TimeDelta kTokenRenewal = webrtc::TimeDelta::Seconds(36'000);
constexpr int kRenewToken = 1;

/// The one partner that `initWithOEM` accepts.
constexpr char kPartnerName[] = WYL_PARTNER_NAME;

webrtc::Mutex& instanceLock() {
  static auto& lock = *new webrtc::Mutex;
  return lock;
}
WYLEngineImp* instance RTC_GUARDED_BY(instanceLock()) = nullptr;

std::string memberAsJson(const char* name, const std::string& value) {
  Json::Value object;
  object[name] = value;
  return object.toStyledString();
}

}  // namespace

WYLEngineImp* WYLEngineImp::Instance() {
  webrtc::MutexLock lock(&instanceLock());
  if (!instance) instance = new WYLEngineImp;
  return instance;
}

WYLEngineImp::WYLEngineImp() { WYL_LOG_OF(this, INFO) << "SDK_VER = " << getVersion(); }

int WYLEngineImp::init(IListener* listener, const std::string& serverUrl, const std::string& accessKey,
                       const std::string& secretKey) {
  WYL_LOG_OF(this, INFO) << " listener = " << LoggedObject{listener} << ",severuri = " << serverUrl;
  return start(listener, [&] {
    return client_.initWithKey(serverUrl, accessKey, secretKey, [this](int result) {
      onAuthenticate(result);
      if (result == WYL_Success) renewTokenLater();
    });
  });
}

int WYLEngineImp::init(IListener* listener, const std::string& serverUrl, const std::string& token) {
  WYL_LOG_OF(this, INFO) << " listener = " << LoggedObject{listener} << ",severuri = " << serverUrl;
  const int result = start(listener, [&] { return client_.initWithToken(serverUrl, token); });
  if (result == WYL_Success) onWorkThread([this] { onAuthenticate(WYL_Success); });
  return result;
}

int WYLEngineImp::initWithOEM(IListener* listener, const std::string& serverUrl, const std::string& partnerName) {
  WYL_LOG_OF(this, INFO) << " listener = " << LoggedObject{listener} << ",serverurl = " << serverUrl
                         << ", oemName = " << partnerName;
  if (int result = InputStringArgValid(serverUrl, partnerName)) return result;
  if (partnerName != kPartnerName) {
    WYL_LOG_OF(this, ERROR) << " no such oem partner. oemName = " << partnerName;
    return WYL_Error_Auth_Failed;
  }
  return start(listener, [&] {
    const int result = client_.initWithParent(serverUrl);
    if (result != WYL_Success) return result;
    serverConfig_ = {.roomServerAddress = serverUrl, .isCluster = true};
    return WYL_Success;
  });
}

int WYLEngineImp::start(IListener* listener, const std::function<int()>& login) {
  if (int result = InputPointArgValid(listener)) return result;
  if (!waitForLateShutDown()) return WYL_Error_Wrong_Status;

  ThreadManager* const threads = ThreadManagerImp::Instance();
  initModule(threads->getSdkThread(), threads->getSignalThread());
  isInitialized_ = true;
  if (int result = InputPointArgValid(getWorkThread())) return result;
  if (int result = InputPointArgValid(getSignalThread())) return result;

  return onWorkThread([&] {
    const int result = login();
    if (result != WYL_Success) return result;  // A login from before goes on.
    tasks_.cancel(kRenewToken);
    working_ = false;
    replaceListener(listener);
    return WYL_Success;
  });
}

void WYLEngineImp::onAuthenticate(int result) {
  if (result == WYL_Success) {
    WYL_LOG_OF(this, INFO) << "authentication Success, getMcuConfig from server.";
    working_ = true;
  } else {
    WYL_LOG_OF(this, WARNING) << "authentication Failed, onInitResult = " << result;
  }
  notify([result](IListener& listener) { listener.onInitResult(result); });
}

void WYLEngineImp::renewTokenLater() {
  tasks_.postDelayed(kRenewToken, getWorkThread(), kTokenRenewal, [this] {
    client_.authenticate([](int) {});  // The application goes on with the old token if this fails.
    renewTokenLater();
  });
}

int WYLEngineImp::uninit() {
  WYL_LOG_OF(this, INFO) << "WYLEngineImp begin...";
  if (!isInitialized_.exchange(false)) {
    WYL_LOG_OF(this, WARNING) << "WYLEngine is already uninitialized.";
    return WYL_Success;
  }
  working_ = false;
  replaceListener(nullptr);
  shutDownFromAnywhere([this] { shutDown(); });
  return WYL_Success;
}

void WYLEngineImp::release() {
  if (isInitialized_) uninit();
  {
    webrtc::MutexLock lock(&instanceLock());
    instance = nullptr;
  }
  shutDownFromAnywhere([this] {
    CallbLogSink::Instance().Stop();
    delete this;
  });
}

void WYLEngineImp::shutDown() {
  onWorkThread([this] {
    rooms_.closeAllRoom();
    client_.uninitRestFul();
    serverConfig_ = {};
  });
  uninitModule();
  GlobalManager::Destroy();
  WYL_LOG_OF(this, INFO) << "WYLEngineImp end.";
}

int WYLEngineImp::getOption(EngineOption option, void* value) const {
  if (option != qelv::wyl::eo_rest_uri) return options_.getOption(option, value);
  *static_cast<std::string*>(value) = onWorkThread([this] { return serverConfig_.restAddress; });
  return WYL_Success;
}

std::string WYLEngineImp::getOption(EngineOption option) const {
  if (option != qelv::wyl::eo_rest_uri) return options_.getOption(option);
  return onWorkThread([this] { return serverConfig_.restAddress; });
}

int WYLEngineImp::setUserInfo(const User& user) {
  if (user.userId.empty()) {
    WYL_LOG_OF(this, WARNING) << "invalid user info.";
    return WYL_Error_Invalid_Arg;
  }
  webrtc::MutexLock lock(&infoLock_);
  user_ = user;
  return WYL_Success;
}

User WYLEngineImp::getUserInfo() const {
  webrtc::MutexLock lock(&infoLock_);
  return user_;
}

void WYLEngineImp::setSystemInfo(const std::string& json) {
  WYL_LOG_OF(this, INFO) << "systemInfo:" << json;
  Json::Value members;
  try {
    if (!Json::Reader(Json::Features::strictMode()).parse(json, members)) return;
    const SystemInfo info = {members["os"].asString(), members["net"].asString(), members["endpoint"].asString()};
    webrtc::MutexLock lock(&infoLock_);
    systemInfo_ = info;
  } catch (const Json::Exception& unexpected) {
    WYL_LOG_OF(this, WARNING) << "not taken: " << unexpected.what();
  }
}

RoomHost::SystemInfo WYLEngineImp::getSystemInfo() const {
  webrtc::MutexLock lock(&infoLock_);
  return systemInfo_;
}

void WYLEngineImp::setProxy(int type, const std::string& address, int port, const std::string& userName,
                            const std::string& password) {
  rtcbase::SetProxy(static_cast<rtc::ProxyType>(type), address, port, userName, password);
  proxyType_ = type;
}

void WYLEngineImp::setDataCryptoType(int type) {
  WYL_LOG_OF(this, INFO) << "setDataCryptoType old type=" << dataCryptoType_.load() << ",new type = " << type;
  dataCryptoType_ = type >= 1 && type <= 3 ? type : 1;
}

void WYLEngineImp::setDefaultMediaPublishKeepAliveTime(int milliseconds) {
  WYL_LOG_OF(this, INFO) << "setStreamTimeout old tiemout=" << publishKeepAliveTime_.load()
                         << ",new tiemout = " << milliseconds;
  if (milliseconds > 0) publishKeepAliveTime_ = milliseconds;
}

qelv::wyl::IRoom* WYLEngineImp::obtainRoom(const std::string& roomId, const std::string& userId) {
  if (!working_) {
    WYL_LOG_OF(this, INFO) << "Error not working.";
    return nullptr;
  }
  return onWorkThread([&] { return rooms_.obtain(roomId, userId, getWorkThread(), getSignalThread()); });
}

int WYLEngineImp::setTraceListener(qelv::wyl::ITraceListener* listener) {
  WYL_LOG_OF(this, INFO) << "loglistenner=" << LoggedObject{listener};
  traceListener_ = listener;
  return WYL_Success;
}

std::string WYLEngineImp::getTempDir() const { return RTCOption::Instance()->getTempDir(); }

RestFulClient::Call WYLEngineImp::getMcuConfigFromServer(const std::string& roomId, RestFulClient::Done done) {
  const std::string token = client_.getToken();
  const RestFulClient::Parameters parameters = {
      {"client_info", memberAsJson("access_tocken", token)},
      {"device_info", memberAsJson("identifier", options_.get<std::string>(qelv::wyl::eo_hardware_identifier))},
      {"room_id", roomId},
      {"token", token},
      {"support_websocket", "true"},
  };
  const auto read = [this](const Json::Value& reply) {
    serverConfig_ = ServerConfig::read(reply, client_.isSecure());
    WYL_LOG_OF(this, INFO) << "get mcu config success. mcuUrl=" << serverConfig_.roomServerAddress
                           << ",wsurl=" << serverConfig_.webSocketAddress << ",iscluster=" << serverConfig_.isCluster;
  };
  return client_.call("/sdk/config/serverinfo", parameters, read, std::move(done));
}

RestFulClient::Call WYLEngineImp::getMcuInCluster(const std::string& roomId, RestFulClient::Read read,
                                                  RestFulClient::Done done) {
  const RestFulClient::Parameters parameters = {
      {"access_token", client_.getToken()},
      {"room_id", roomId},
      {"options", options_.get<std::string>(qelv::wyl::eo_mcu_region)},
      {"support_websocket", "true"},
  };
  return client_.call("/sdk/get_mcu", parameters, std::move(read), std::move(done));
}

}  // namespace rtcimp

namespace qelv::wyl {

IWYLEngine* IWYLEngine::Instance() { return rtcimp::WYLEngineImp::Instance(); }

bool IWYLEngine::setSupportedCapabilities(const std::vector<CameraCapability>& low,
                                          const std::vector<CameraCapability>& normal,
                                          const std::vector<CameraCapability>& high) {
  return rtcimp::SetSupportedCapabilities(high, normal, low);
}

IWYLTrace* IWYLTrace::Instance() { return rtcimp::WYLEngineImp::Instance(); }

IRoom* IRoom::obtain(const std::string& roomId) { return obtain(roomId, ""); }

IRoom* IRoom::obtain(const std::string& roomId, const std::string& userId) {
  return rtcimp::WYLEngineImp::Instance()->obtainRoom(roomId, userId);
}

}  // namespace qelv::wyl
