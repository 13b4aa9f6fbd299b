#ifndef WYL_WYLBASE_SIGNALSESSION_UNCONFIRMEDPDUS_H_
#define WYL_WYLBASE_SIGNALSESSION_UNCONFIRMEDPDUS_H_

#include <cstddef>
#include <cstdint>
#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "wyl/wylbase/signalchannal/signaltransport.h"

namespace rtcimp {

/// The PDUs that may get lost with their connection: what is sent into a dead one is noticed only seconds later.
///
/// The service confirms nothing, but it answers each PING after everything that came before it. And when a connection
/// has ended, the system knows how much of the rest has reached the other end. That counts unless a PING, too, got
/// there and has no answer: then somebody on the way has taken what the service may never have seen.
class UnconfirmedPdus {
 public:
  /// Another connection stands. The next calls tell of everything that it sends, in order.
  void begin(rtcbase::SignalTransport::Delivered delivered);
  void onPdu(std::string body);
  void onPing();
  void onOther() { lastSaid_ = ++count_; }  ///< Something that is not to be sent again.

  /// Returns how many milliseconds the answer took.
  int64_t onPong();
  /// For connections whose count of delivered bodies goes on while they live, and is certain.
  void onDelivered();

  /// What the connections before this one have lost, in order. It is forgotten here.
  std::vector<std::string> takeLost();

  /// Whether a PING that came after all else was answered.
  bool isAllAnswered() const { return lastAnswered_ > lastSaid_; }

  /// Of all bodies together.
  size_t bytes() const { return bytes_; }

 private:
  struct Sent {
    size_t number;       // On its connection.
    std::string body;    // Empty for a PING.
    int64_t sentAt = 0;  // For a PING, on the clock of `rtc::TimeMillis`.
  };
  void forgetFirst();

  rtcbase::SignalTransport::Delivered delivered_;
  size_t count_ = 0, lastSaid_ = 0, lastAnswered_ = 0;
  std::deque<Sent> sent_;
  std::vector<std::string> lost_;
  size_t bytes_ = 0;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_SIGNALSESSION_UNCONFIRMEDPDUS_H_
