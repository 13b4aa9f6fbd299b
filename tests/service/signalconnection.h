#ifndef TESTS_SERVICE_SIGNALCONNECTION_H_
#define TESTS_SERVICE_SIGNALCONNECTION_H_

#include <memory>
#include <string>
#include <string_view>

#include "tests/service/net/connection.h"
#include "tests/service/payloadcipher.h"
#include "wyl/pdu/room_cmd_2.1.0.pb.h"

namespace wyltest {

class ClientSession;

/// A client's connection to the room server. What carries its frames, one a PDU, derives from it.
class SignalConnection : public Connection {
 public:
  class Owner {
   public:
    virtual void onPdu(SignalConnection& connection, const room_pdu::Packet& pdu) = 0;
    /// `fault` says how the client broke the protocol, if that is why.
    virtual void onClosed(const SignalConnection& connection, const std::string& fault) = 0;

   protected:
    ~Owner() = default;
  };

  /// Without a cipher, enciphered connections are faults.
  SignalConnection(Owner& owner, const PayloadCipher* cipher) : owner_(owner), cipher_(cipher) {}

  void sendPdu(const room_pdu::Packet& pdu);
  virtual void sendFrame(std::string_view frame) = 0;

  bool isEnciphered() const { return enciphered_; }

  /// Of the client, once the room server has let it in.
  std::weak_ptr<ClientSession> session;

 protected:
  void onFrame(std::string_view frame);
  void fail(const std::string& fault);

 private:
  void onClosed() override { owner_.onClosed(*this, fault_); }

  /// The client says in ten bytes ahead of its first PDU whether it enciphers.
  bool readFirstHeader(std::string_view* frame);

  Owner& owner_;
  const PayloadCipher* const cipher_;
  bool begun_ = false;
  bool enciphered_ = false;
  std::string fault_;
};

/// Over TCP, each frame follows its length.
class TcpSignalConnection : public SignalConnection {
 public:
  using SignalConnection::SignalConnection;
  void sendFrame(std::string_view frame) override;

 private:
  size_t onBytes(std::string_view bytes) override;
};

/// Over WebSocket, each frame is a binary message.
class WebSocketSignalConnection : public SignalConnection {
 public:
  using SignalConnection::SignalConnection;
  void sendFrame(std::string_view frame) override;

 private:
  size_t onBytes(std::string_view bytes) override;
  size_t shakeHands(std::string_view bytes);

  bool open_ = false;
  std::string message_;  // Its frames so far.
};

}  // namespace wyltest

#endif  // TESTS_SERVICE_SIGNALCONNECTION_H_
