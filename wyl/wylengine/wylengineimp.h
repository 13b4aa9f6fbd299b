#ifndef WYL_WYLENGINE_WYLENGINEIMP_H_
#define WYL_WYLENGINE_WYLENGINEIMP_H_

#include <atomic>
#include <functional>
#include <string>

#include "wyl/iwylengine.h"
#include "wyl/iwyltrace.h"
#include "wyl/resultcode.h"
#include "wyl/room/roomhost.h"
#include "wyl/room/roommanager.h"
#include "wyl/wylcommon/moduleinternal.h"
#include "wyl/wylengine/engineoptions.h"

namespace rtcimp {

/// The engine. What the service has told it lives on "SDKThread", where rooms read it.
class WYLEngineImp final : public qelv::wyl::IWYLEngine,
                           public qelv::wyl::IWYLTrace,
                           private ModuleWithListener<qelv::wyl::IWYLEngine::IListener>,
                           public RoomHost {
 public:
  using EngineOption = qelv::wyl::EngineOption;

  static WYLEngineImp* Instance();

  int init(IListener* listener, const std::string& serverUrl, const std::string& accessKey,
           const std::string& secretKey) override;
  int init(IListener* listener, const std::string& serverUrl, const std::string& token) override;
  int initWithOEM(IListener* listener, const std::string& serverUrl, const std::string& partnerName) override;
  int uninit() override;
  void release() override;
  bool isWorking() const override { return working_; }

  using IWYLEngine::setOption;
  int setOption(EngineOption option, const void* value) override { return options_.setOption(option, value); }
  int setOption(EngineOption option, const std::string& text) override { return options_.setOption(option, text); }
  int getOption(EngineOption option, void* value) const override;
  std::string getOption(EngineOption option) const override;

  int setUserInfo(const qelv::wyl::User& user) override;
  qelv::wyl::User getUserInfo() const override;
  void setSystemInfo(const std::string& json) override;
  void setProxy(int type, const std::string& address, int port, const std::string& userName,
                const std::string& password) override;
  void setDataCryptoType(int type) override;
  void setDefaultMediaPublishKeepAliveTime(int milliseconds) override;
  int getDefaultMediaPublishKeepAliveTime() const override { return publishKeepAliveTime_; }
  std::string getTempDir() const override;

  int startTrace() override { return WYL_Error_Not_Implemented; }
  int stopTrace() override { return WYL_Error_Not_Implemented; }
  int setTraceListener(qelv::wyl::ITraceListener* listener) override;

  /// Null unless the engine works.
  qelv::wyl::IRoom* obtainRoom(const std::string& roomId, const std::string& userId);

  // RoomHost
  AuthRestFulClient& restClient() override { return client_; }
  RestFulClient::Call getMcuConfigFromServer(const std::string& roomId, RestFulClient::Done done) override;
  const ServerConfig& serverConfig() const override { return serverConfig_; }
  RestFulClient::Call getMcuInCluster(const std::string& roomId, RestFulClient::Read read,
                                      RestFulClient::Done done) override;
  SystemInfo getSystemInfo() const override;
  int getProxyType() const override { return proxyType_; }
  int getDataCryptoType() const override { return dataCryptoType_; }

 private:
  WYLEngineImp();
  ~WYLEngineImp() override = default;

  /// Makes the kit's threads and takes the listener, then runs `login` on "SDKThread".
  int start(IListener* listener, const std::function<int()>& login);
  void onAuthenticate(int result);
  void renewTokenLater();
  void shutDown();

  EngineOptions options_;

  // On "SDKThread".
  AuthRestFulClient client_;
  ServerConfig serverConfig_;
  RoomManager rooms_{*this};

  std::atomic<bool> working_{false};
  std::atomic<bool> isInitialized_{false};  // Between an initialiser and `uninit`.

  std::atomic<qelv::wyl::ITraceListener*> traceListener_{nullptr};
  std::atomic<int> proxyType_{0};
  std::atomic<int> dataCryptoType_{1};
  std::atomic<int> publishKeepAliveTime_{15000};

  mutable webrtc::Mutex infoLock_;
  qelv::wyl::User user_ RTC_GUARDED_BY(infoLock_);
  SystemInfo systemInfo_ RTC_GUARDED_BY(infoLock_);
};

}  // namespace rtcimp

#endif  // WYL_WYLENGINE_WYLENGINEIMP_H_
