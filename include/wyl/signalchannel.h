#ifndef WYL_SIGNALCHANNEL_H_
#define WYL_SIGNALCHANNEL_H_

#include <cstdint>
#include <memory>
#include <string>

#include "wyl/export.h"

namespace rtcbase {

/// A connection of the application's own that travels like those to room servers, through the proxy that is set for the
/// whole kit. It carries blocks of bytes whole and in order, whatever they mean to both ends.
///
///   auto channel = rtcbase::TCPSignalChannel::Create("my server", /*autoDetectProxy=*/true);
///   channel->AddListener(&listener);
///   channel->Connect("example.org", 5000);
///
/// Any thread may call any method. Keep the reference: letting the last one go ends the connection. It ends with the
/// engine, too, and every later call answers `WYL_Error_Not_Initialized` then.
class WYL_API SignalChannel {
 public:
  enum class SignalState : int32_t { created = 0, connecting = 1, connected = 2, closed = 4 };

  /// Called on "SignalThread", one call at a time. May call the kit; must not block.
  class Listener {
   public:
    virtual ~Listener() = default;

    /// `connected`, and `closed` when there is no connection or none any more, but for `DisConnect`. `err` is 0.
    virtual void OnStateChange(SignalChannel* /*channel*/, SignalState /*state*/, int /*err*/) {}
    virtual void OnReceive(SignalChannel* /*channel*/, const char* /*data*/, int /*len*/) {}
  };

  virtual ~SignalChannel() = default;

  /// `WYL_Error_Operation_Completed` for one that is there already.
  virtual int AddListener(Listener* listener) = 0;
  /// Waits for a callback of this listener that is running, unless called from within it.
  virtual int RemoveListener(Listener* listener) = 0;

  /// `addr` is a name or an address. A connection to another server ends; one to the same goes on.
  /// `WYL_Error_Invalid_Arg` without an address, or for a port that there is not.
  virtual int Connect(const std::string& addr, int port) = 0;
  virtual int DisConnect() = 0;
  /// To the server of the last `Connect`, whose name is looked up again.
  virtual int ReConnect() = 0;

  /// In milliseconds; 5000 until set. For the next connection.
  virtual int SetConnectTimeout(int ms) = 0;

  /// Enciphers with AES what is sent from now on, and deciphers what comes. The key has 16, 24 or 32 bytes, or none to
  /// end that; `WYL_Error_Invalid_Arg` for another. UDP has no cipher: `WYL_Error_Not_Implemented`.
  virtual int SetKey(const std::string& key) = 0;

  /// Sends a block; its first `plainLen` bytes are not enciphered. `WYL_Error_Network_Failure` without a connection,
  /// `WYL_Error_Invalid_Arg` for an empty block and for one that is too long: it has 65535 bytes at most with its
  /// padding, over UDP 32765.
  virtual int Send(const void* data, int len, int plainLen) = 0;
  virtual int Send(const std::string& pdu, int plainLen) = 0;

  virtual SignalState GetState() = 0;
  /// What the channel was called when it was made.
  virtual std::string GetServerAddr() = 0;
  /// Of the server; empty where a proxy has looked it up.
  virtual std::string GetConnectedAddr() = 0;
  /// Of this end. Both stay as they are without a connection.
  virtual void GetResolvedAddr(std::string& ip, int& port) = 0;
  /// Whether an HTTPS proxy is between the two ends.
  virtual bool IsProxy() = 0;
};

/// Each block has its length before it, in two bytes with the higher one first.
class WYL_API TCPSignalChannel {
 public:
  /// With `autoDetectProxy`, the system's proxy is used when the application has set none.
  static std::shared_ptr<SignalChannel> Create(const std::string& name, bool autoDetectProxy);
};

/// The same blocks as messages of KCP, in conversation 0x123456. No proxy can carry them.
class WYL_API UDPSignalChannel {
 public:
  static std::shared_ptr<SignalChannel> Create(const std::string& name, bool autoDetectProxy);
};

/// Only rooms connect over WebSocket.
class WYL_API WSSignalChannel {
 public:
  /// Null.
  static std::shared_ptr<SignalChannel> Create(const std::string& name, bool autoDetectProxy);
};

}  // namespace rtcbase

#endif  // WYL_SIGNALCHANNEL_H_
