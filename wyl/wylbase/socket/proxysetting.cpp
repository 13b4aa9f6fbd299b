#include "wyl/wylbase/socket/proxysetting.h"

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/log/log.h"
#include "wyl/wylcommon/textcodec.h"

namespace rtcbase {
namespace {

struct Setting {
  webrtc::Mutex lock;
  rtc::ProxyInfo proxy RTC_GUARDED_BY(lock);
};

Setting& setting() {
  static auto& setting = *new Setting;
  return setting;
}

rtc::ProxyInfo detectProxy() { return {}; }

class Password : public rtc::CryptStringImpl {
 public:
  explicit Password(std::string text) : text_(std::move(text)) {}
  size_t GetLength() const override { return text_.size(); }
  void CopyTo(char* buffer, bool nullTerminate) const override {
    text_.copy(buffer, text_.size());
    if (nullTerminate) buffer[text_.size()] = '\0';
  }
  std::string UrlEncode() const override { return rtcbase::s_transform(text_, rtcbase::url_encode); }
  CryptStringImpl* Copy() const override { return new Password(text_); }
  void CopyRawTo(std::vector<unsigned char>* bytes) const override { bytes->assign(text_.begin(), text_.end()); }

 private:
  const std::string text_;
};

}  // namespace

void SetProxy(rtc::ProxyType type, const std::string& address, int port, const std::string& userName,
              const std::string& password) {
  WYL_LOG(INFO) << "type=" << rtc::ProxyToString(type) << ",address=" << address << ",port=" << port
                << ",username=" << userName;
  webrtc::MutexLock lock(&setting().lock);
  setting().proxy.type = type;
  setting().proxy.address = rtc::SocketAddress(address, port);
  setting().proxy.username = userName;
  setting().proxy.password = rtc::CryptString(Password(password));
}

rtc::ProxyInfo GetProxy() {
  webrtc::MutexLock lock(&setting().lock);
  return setting().proxy;
}

rtc::ProxyInfo proxyForSignalling(bool autoDetect) {
  rtc::ProxyInfo proxy = GetProxy();
  const bool isUsable = proxy.type == rtc::PROXY_HTTPS || proxy.type == rtc::PROXY_SOCKS5;
  return isUsable || !autoDetect ? proxy : detectProxy();
}

}  // namespace rtcbase
