#include "wyl/wylbase/socket/proxysetting.h"

#include <cstdint>
#include <limits>
#include <map>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/log/log.h"
#include "wyl/wylbase/socket/password.h"

namespace rtcbase {
namespace {

struct Setting {
  webrtc::Mutex lock;
  rtc::ProxyInfo proxy RTC_GUARDED_BY(lock);
  bool isBrowsersNeeded RTC_GUARDED_BY(lock) = false;
  std::map<rtc::SocketAddress, rtc::ProxyType> kinds RTC_GUARDED_BY(lock);
};

Setting& setting() {
  static auto& setting = *new Setting;
  return setting;
}

}  // namespace

void SetProxy(rtc::ProxyType type, const std::string& address, int port, const std::string& userName,
              const std::string& password) {
  WYL_LOG(INFO) << "type=" << rtc::ProxyToString(type) << ",address=" << address << ",port=" << port
                << ",username=" << userName;
  webrtc::MutexLock lock(&setting().lock);
  setting().proxy.type = type;
  const bool isPort = port >= 0 && port <= std::numeric_limits<uint16_t>::max();
  setting().proxy.address = rtc::SocketAddress(address, isPort ? port : 0);  // The engine aborts on any other.
  setting().proxy.username = userName;
  setting().proxy.password = rtc::CryptString(Password(password));
}

rtc::ProxyInfo GetProxy() {
  webrtc::MutexLock lock(&setting().lock);
  return setting().proxy;
}

rtc::ProxyInfo proxyFor(const ProxyDestination& destination, bool autoDetect) {
  rtc::ProxyInfo proxy = GetProxy();
  const bool isSet = proxy.type != rtc::PROXY_NONE;
  if (!isSet && autoDetect) proxy = proxyOfEnvironment(destination);

  webrtc::MutexLock lock(&setting().lock);
  if (!isSet && autoDetect && proxy.type == rtc::PROXY_NONE) {
    if (setting().isBrowsersNeeded) proxy = proxyOfBrowser(destination);
    proxy.autodetect = proxy.type == rtc::PROXY_NONE;
  }
  const auto known = setting().kinds.find(proxy.address);
  if (proxy.type == rtc::PROXY_UNKNOWN && known != setting().kinds.end()) proxy.type = known->second;
  return proxy;
}

rtc::ProxyInfo proxyOfBrowser(const ProxyDestination& destination) {
  return proxyOfFirefox(firefoxFolder(), destination);
}

void rememberBrowsersProxy(bool isNeeded) {
  webrtc::MutexLock lock(&setting().lock);
  setting().isBrowsersNeeded = isNeeded;
}

void rememberKindOfProxy(const rtc::SocketAddress& address, rtc::ProxyType type) {
  webrtc::MutexLock lock(&setting().lock);
  setting().kinds[address] = type;
}

}  // namespace rtcbase
