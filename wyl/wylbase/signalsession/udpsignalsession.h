#ifndef WYL_WYLBASE_SIGNALSESSION_UDPSIGNALSESSION_H_
#define WYL_WYLBASE_SIGNALSESSION_UDPSIGNALSESSION_H_

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "rtc_base/thread.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/signalchannal/signaltransport.h"
#include "wyl/wylbase/signalchannal/udpsignaltransport.h"
#include "wyl/wylbase/signalsession/pingtimes.h"
#include "wyl/wylbase/signalsession/signalsession.h"
#include "wyl/wylbase/signalsession/unconfirmedpdus.h"

namespace rtcimp {

/// Carries reports to a server over UDP. There is no handshake: it is open as soon as it knows the server's address. It
/// notices when nobody answers, and then sends everything again that was not acknowledged. Belongs to one thread.
class UDPSignalSession final : private rtcbase::SignalTransport::Owner {
 public:
  /// May end the session while it is called, but not destroy it.
  class Listener {
   public:
    /// `open`, `reconnecting` and `closed` come here. `err` is the server's result when it refused the session.
    virtual void OnStateChange(SignalState state, int err) = 0;
    /// What the server sends, be it a PDU or not.
    virtual void OnReceive(std::string_view pdu) = 0;

   protected:
    ~Listener() = default;
  };

  static constexpr size_t kLongestPdu = rtcbase::UDPSignalTransport::kLongestBody;

  explicit UDPSignalSession(Listener& listener) : listener_(listener) {}

  /// How often it tries again without ever getting an answer; 0 or less for as long as it takes.
  void SetReconnectMaxTimes(int times) { reconnectMaxTimes_ = times; }
  /// The pause after a look-up has failed, or the server wants a new connection; 3 s unless set.
  void SetReconnectTimeout(int ms) { pause_ = ms; }

  int Connect(const std::string& addr, int port);

  /// Tells the listener nothing. Returns the PDUs that may not have arrived.
  std::vector<std::string> DisConnect();

  /// `WYL_Error_Network_Failure` while the session is not open or the server has not taken the last megabyte,
  /// `WYL_Error_Invalid_Arg` for a PDU that is empty or too long.
  int Send(const std::string& pdu);

  SignalState GetState() const { return state_; }
  /// Whether there is space for more than a few PDUs now.
  bool takesMany() const { return state_ == SignalState::open && unconfirmed_.bytes() < kMostUnconfirmed / 2; }

 private:
  static constexpr size_t kMostUnconfirmed = 1 << 20;

  void startAttempt();
  void onConnected(const rtc::SocketAddress& server, const rtc::SocketAddress& local) override;
  void KeepLiving();
  void onReceived(std::string_view body) override;
  void HandleOpenResponse(const std::string& body);
  void onClosed() override { reconnectAfter(pause_); }
  void reconnectAfter(int ms);
  void tryAgain();
  void tell(SignalState state, int err = 0);

  Listener& listener_;
  rtcbase::SignalTransport::Server server_;
  PingTimes ping_;
  int reconnectMaxTimes_ = 0;
  int pause_ = 3000;

  SignalState state_ = SignalState::init;
  rtcbase::SignalTransportPtr transport_;  // Null between two attempts.
  UnconfirmedPdus unconfirmed_;
  int attempts_ = 0;  // Since the server's last answer.
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_SIGNALSESSION_UDPSIGNALSESSION_H_
