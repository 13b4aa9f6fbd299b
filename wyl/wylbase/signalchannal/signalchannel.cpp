#include "wyl/signalchannel.h"

#include <string_view>
#include <utility>

#include "wyl/global/globalmanager.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/thread/listeners.h"
#include "wyl/thread/threadmanager.h"
#include "wyl/wylbase/signalchannal/dataencoding.h"
#include "wyl/wylbase/signalchannal/streamframes.h"
#include "wyl/wylbase/signalchannal/tcpsignaltransport.h"
#include "wyl/wylbase/signalchannal/udpsignaltransport.h"
#include "wyl/wylbase/socket/proxysetting.h"
#include "wyl/wylcommon/module/moduleinternal.h"

namespace rtcbase {
namespace {

/// One connection after the other, on "SDKThread".
class SignalChannelImp final : public SignalChannel, private rtcimp::ModuleInternal, private SignalTransport::Owner {
 public:
  SignalChannelImp(rtcimp::ThreadManager& threads, const std::string& name, bool isUdp, bool autoDetectProxy)
      : ModuleInternal(threads.getSdkThread(), threads.getSignalThread()),
        name_(name),
        isUdp_(isUdp),
        autoDetectProxy_(autoDetectProxy),
        listeners_(threads.getSignalThread()) {}

  /// From here on the threads are not touched.
  void end() {
    DisConnect();
    uninitModule();
  }

  int AddListener(Listener* listener) override {
    if (!listener) return WYL_Error_Invalid_Arg;
    return listeners_.add(listener) ? WYL_Success : WYL_Error_Operation_Completed;
  }
  int RemoveListener(Listener* listener) override {
    if (!listener) return WYL_Error_Invalid_Arg;
    listeners_.remove(listener);
    return WYL_Success;
  }

  int Connect(const std::string& addr, int port) override;
  int DisConnect() override;
  int ReConnect() override;
  int SetConnectTimeout(int ms) override;
  int SetKey(const std::string& key) override;
  int Send(const void* data, int len, int plainLen) override;
  int Send(const std::string& pdu, int plainLen) override {
    return Send(pdu.data(), static_cast<int>(pdu.size()), plainLen);
  }

  SignalState GetState() override {
    return onWorkThread([this] { return state_; });
  }
  std::string GetServerAddr() override { return name_; }
  std::string GetConnectedAddr() override {
    return onWorkThread([this] { return serverAddress_.IsNil() ? "" : serverAddress_.ipaddr().ToString(); });
  }
  void GetResolvedAddr(std::string& ip, int& port) override;
  bool IsProxy() override {
    return onWorkThread([this] { return transport_ && transport_->isThroughHttps(); });
  }

 private:
  int open();
  void drop(SignalState state);
  void tellState();

  // SignalTransport::Owner
  void onConnected(const rtc::SocketAddress& server, const rtc::SocketAddress& local) override;
  void onReceived(std::string_view body) override;
  void onClosed() override;

  const std::string name_;
  const bool isUdp_, autoDetectProxy_;

  SignalState state_ = SignalState::created;
  SignalTransport::Server server_;
  webrtc::TimeDelta timeout_ = webrtc::TimeDelta::Seconds(5);
  rtc::SocketAddress serverAddress_, localAddress_;
  DataEncoding encoding_;
  SignalTransportPtr transport_;  // Null without a connection.

  rtcimp::Listeners<Listener> listeners_;
};

int SignalChannelImp::Connect(const std::string& addr, int port) {
  WYL_LOG_OF(this, INFO) << "serverAddr =" << addr << ",port =" << port;
  if (addr.empty() || port <= 0 || port > UINT16_MAX) {
    WYL_LOG_OF(this, ERROR) << "ServerAddr is empty or invalid port.";
    return WYL_Error_Invalid_Arg;
  }
  return onWorkThread([&] {
    if (transport_ && addr == server_.host && port == server_.port) return WYL_Success;
    server_.host = addr;
    server_.port = port;
    return open();
  });
}

int SignalChannelImp::ReConnect() {
  return onWorkThread([this] { return server_.host.empty() ? WYL_Error_Invalid_Arg : open(); });
}

int SignalChannelImp::DisConnect() {
  return onWorkThread([this] {
    drop(SignalState::closed);
    return WYL_Success;
  });
}

int SignalChannelImp::open() {
  constexpr int kTimeout = 1;
  if (!getWorkThread()) return WYL_Error_Not_Initialized;
  drop(SignalState::connecting);
  if (isUdp_) {
    transport_.reset(new UDPSignalTransport(*this));
  } else {
    transport_.reset(new TCPSignalTransport(*this));
  }
  tasks_.postDelayed(kTimeout, getWorkThread(), timeout_, [this] {
    if (state_ == SignalState::connecting) onClosed();
  });
  transport_->connect(server_, proxyFor({server_.host, server_.port}, autoDetectProxy_));
  return WYL_Success;
}

void SignalChannelImp::drop(SignalState state) {
  tasks_.cancelAll();
  transport_.reset();
  serverAddress_ = localAddress_ = {};
  state_ = state;
}

int SignalChannelImp::SetConnectTimeout(int ms) {
  if (ms <= 0) return WYL_Error_Invalid_Arg;
  return onWorkThread([&] {
    timeout_ = webrtc::TimeDelta::Millis(ms);
    return WYL_Success;
  });
}

int SignalChannelImp::SetKey(const std::string& key) {
  if (isUdp_) return WYL_Error_Not_Implemented;
  std::optional<DataEncoding> encoding = key.empty() ? DataEncoding() : DataEncoding::withKey(key);
  if (!encoding) return WYL_Error_Invalid_Arg;
  return onWorkThread([&] {
    encoding_ = *std::move(encoding);
    return WYL_Success;
  });
}

int SignalChannelImp::Send(const void* data, int len, int plainLen) {
  if (!data || len <= 0 || plainLen < 0 || plainLen > len) return WYL_Error_Invalid_Arg;
  const std::string_view block(static_cast<const char*>(data), static_cast<size_t>(len));
  return onWorkThread([&] {
    if (state_ != SignalState::connected) return WYL_Error_Network_Failure;
    const size_t longest = isUdp_ ? UDPSignalTransport::kLongestBody : kMaxFrameBody;
    std::string body(block.substr(0, plainLen));
    body += encoding_.EncodeFrame(block.substr(plainLen));
    if (body.size() > longest) return WYL_Error_Invalid_Arg;
    transport_->send({std::move(body)});
    return WYL_Success;
  });
}

void SignalChannelImp::GetResolvedAddr(std::string& ip, int& port) {
  onWorkThread([&] {
    if (localAddress_.IsNil()) return;
    ip = localAddress_.ipaddr().ToString();
    port = localAddress_.port();
  });
}

void SignalChannelImp::onConnected(const rtc::SocketAddress& server, const rtc::SocketAddress& local) {
  serverAddress_ = server;
  localAddress_ = local;
  state_ = SignalState::connected;
  tellState();
}

void SignalChannelImp::onReceived(std::string_view body) {
  const auto block = encoding_.DecodeFrame(body);
  if (!block) {
    WYL_LOG_OF(this, ERROR) << "not deciphered, len=" << body.size();
    return;
  }
  listeners_.notify([this, data = std::string(*block)](Listener& listener) {
    listener.OnReceive(this, data.data(), static_cast<int>(data.size()));
  });
}

void SignalChannelImp::onClosed() {
  drop(SignalState::closed);
  tellState();
}

void SignalChannelImp::tellState() {
  listeners_.notify([this, state = state_](Listener& listener) { listener.OnStateChange(this, state, /*err=*/0); });
}

std::shared_ptr<SignalChannel> create(const std::string& name, bool isUdp, bool autoDetectProxy) {
  rtcimp::ThreadManager& threads = *rtcimp::ThreadManagerImp::Instance();
  if (!threads.getSdkThread() || !threads.getSignalThread()) return nullptr;
  const auto channel = std::make_shared<SignalChannelImp>(threads, name, isUdp, autoDetectProxy);
  // The registry ends it with the engine, or when the application lets it go.
  using Kept = std::shared_ptr<SignalChannelImp>;
  rtcimp::GlobalManager::Instance().AddByAddress(Kept(channel.get(), [channel](auto*) { channel->end(); }));
  return {channel.get(), [channel](auto*) { rtcimp::GlobalManager::Instance().RemoveByAddress(channel.get()); }};
}

}  // namespace

std::shared_ptr<SignalChannel> TCPSignalChannel::Create(const std::string& name, bool autoDetectProxy) {
  return create(name, /*isUdp=*/false, autoDetectProxy);
}

std::shared_ptr<SignalChannel> UDPSignalChannel::Create(const std::string& name, bool autoDetectProxy) {
  return create(name, /*isUdp=*/true, autoDetectProxy);
}

std::shared_ptr<SignalChannel> WSSignalChannel::Create(const std::string& /*name*/, bool /*autoDetectProxy*/) {
  WYL_LOG(INFO) << "Create: not implement";
  return nullptr;
}

}  // namespace rtcbase
