#ifndef WYL_WYLCOMMON_VALUES_NETWORKGATEWAY_H_
#define WYL_WYLCOMMON_VALUES_NETWORKGATEWAY_H_

#include <string>

#include "rtc_base/synchronization/mutex.h"
#include "rtc_base/thread_annotations.h"
#include "wyl/networkgateway.h"

namespace rtcimp {

class NetworkGatewayImp : public qelv::wyl::NetworkGateway {
 public:
  static NetworkGatewayImp* Instance();

  /// The address ("host:port") that the application's listener gives for this one; empty when it has none.
  static std::string getProxy(const std::string& ip, int port);

  /// Replaces an address by the answer of `getProxy`. Keeps it when that has no host or no port from 1 to 65535.
  static void translate(std::string& host, int& port);

  void setListener(IListener* listener) override;

 private:
  std::string getProxyInternal(const std::string& ip, int port);

  webrtc::Mutex lock_;
  IListener* listener_ RTC_GUARDED_BY(lock_) = nullptr;
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_VALUES_NETWORKGATEWAY_H_
