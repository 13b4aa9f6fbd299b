#ifndef TESTS_WYLBASE_SIGNALSESSION_CLIENT_H_
#define TESTS_WYLBASE_SIGNALSESSION_CLIENT_H_

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "rtc_base/thread.h"
#include "tests/support/arrivals.h"
#include "wyl/wylbase/signalsession/signalsession.h"

namespace wyltest {

/// A session with a thread of its own, and what its listener is told.
class Client final : private rtcimp::SignalSession::Listener {
 public:
  using Told = std::pair<rtcimp::SignalState, int>;

  explicit Client(rtcimp::SignalSession::Settings settings);
  ~Client();

  /// Uses the session on its thread.
  template <typename Call>
  auto with(Call&& call) {
    return thread_->BlockingCall([&] { return call(*session_); });
  }
  /// `address` as the room gets it from the service.
  int connect(const std::string& address);
  int send(const std::string& text, rtcimp::SignalSession::Pdu kind = rtcimp::SignalSession::Pdu::command);
  void letGo() { session_.reset(); }

  /// The next that the listener is told. Throw when nothing comes.
  Told nextState();
  std::string nextText();
  /// Everything so far.
  std::vector<Told> states() const;
  std::vector<std::string> texts() const;

  /// Called by the listener.
  std::function<void()> onOpening = [] {};
  std::function<void()> onState = [] {};
  std::function<void()> onText = [] {};

 private:
  void OnOpening(rtcimp::SignalSession* /*session*/) override { onOpening(); }
  void OnStateChange(rtcimp::SignalSession* session, rtcimp::SignalState state, int err) override;
  void OnReceive(rtcimp::SignalSession* session, const room_pdu::Packet& pdu) override;

  const std::unique_ptr<rtc::Thread> thread_;
  std::shared_ptr<rtcimp::SignalSession> session_;
  Arrivals<Told> states_;
  Arrivals<std::string> texts_;
};

}  // namespace wyltest

#endif  // TESTS_WYLBASE_SIGNALSESSION_CLIENT_H_
