#include "wyl/wylcommon/values/networkgateway.h"

#include "wyl/global/globalmanager.h"
#include "wyl/log/log.h"
#include "wyl/wylcommon/text/addresstext.h"

namespace rtcimp {
namespace {

constexpr char kRegistryName[] = "rtcimp::NetworkGatewayImp";

}  // namespace

NetworkGatewayImp* NetworkGatewayImp::Instance() {
  return GlobalManager::Instance().GetOrCreate<NetworkGatewayImp>(kRegistryName).get();
}

std::string NetworkGatewayImp::getProxy(const std::string& ip, int port) {
  const auto gateway = GlobalManager::Instance().Get<NetworkGatewayImp>(kRegistryName);
  return gateway ? gateway->getProxyInternal(ip, port) : "";
}

void NetworkGatewayImp::translate(std::string& host, int& port) {
  const std::string answer = getProxy(host, port);
  if (answer.empty()) return;

  std::string gatewayHost, path;
  int gatewayPort = 0;
  SplitUrl(answer, gatewayHost, path, gatewayPort);
  if (gatewayHost.empty() || gatewayPort < 1 || gatewayPort > 65535) return;
  host = gatewayHost;
  port = gatewayPort;
}

void NetworkGatewayImp::setListener(IListener* listener) {
  WYL_LOG_OF(this, INFO) << ",listener_=" << LoggedObject{listener} << ",is_using_=" << (listener != nullptr);
  webrtc::MutexLock lock(&lock_);
  listener_ = listener;
}

std::string NetworkGatewayImp::getProxyInternal(const std::string& ip, int port) {
  IListener* listener;
  {
    webrtc::MutexLock lock(&lock_);
    listener = listener_;
  }
  if (!listener) return "";
  WYL_LOG_OF(this, INFO) << ",ip=" << ip << ",port=" << port;
  return listener->onGetProxy(ip, port);
}

}  // namespace rtcimp

namespace qelv::wyl {

NetworkGateway* NetworkGateway::Instance() { return rtcimp::NetworkGatewayImp::Instance(); }

}  // namespace qelv::wyl
