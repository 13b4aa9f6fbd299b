#ifndef WYL_WYLCOMMON_MODULE_PDURECEIVER_H_
#define WYL_WYLCOMMON_MODULE_PDURECEIVER_H_

#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "wyl/pdu/packet.h"
#include "wyl/user.h"
#include "wyl/wylcommon/module/roomservices.h"

namespace rtcimp {

/// Takes its share of what a room receives. The constructor of each receiver names the types, who may send them and the
/// method that handles them.
class PduReceiver {
 public:
  /// On "SDKThread". False when the type is none of this receiver's.
  bool DispatchData(const room_pdu::Packet& pdu);

 protected:
  /// Who may send a message. Several are allowed by `|`.
  enum From : unsigned {
    service = 1,      ///< The room server itself.
    participant = 2,  ///< A user in the list, the own one included.
    stranger = 4,     ///< A node that is not, or not yet, in the list.
  };

  explicit PduReceiver(RoomServices& room) : room_(room) {}
  ~PduReceiver() = default;

  /// `method` is `void HandleX(const Body& body)` or `void HandleX(const Body& body, const User& sender)`, with the
  /// sender as `RoomServices::senderOf` knows him. What does not parse or comes from somebody else is dropped.
  template <typename Receiver, typename Body, typename... Sender>
  void handle(room_pdu::RoomPduType type, unsigned from, void (Receiver::*method)(const Body&, Sender...)) {
    const auto take = [this, method](const std::string& bytes, const qelv::wyl::User& sender) {
      Body body;
      if (!parseBody(bytes, &body)) return false;
      (static_cast<Receiver*>(this)->*method)(body, static_cast<Sender>(sender)...);
      return true;
    };
    handlers_[type] = {from, take};
  }

  RoomServices& room_;

 private:
  struct Handler {
    unsigned from;
    std::function<bool(const std::string& body, const qelv::wyl::User& sender)> take;  // False: does not parse.
  };

  /// Whoever goes on for ever does not fill the log.
  bool isFirstRefusal(room_pdu::RoomPduType type, uint32_t node);

  std::map<room_pdu::RoomPduType, Handler> handlers_;
  std::set<std::pair<room_pdu::RoomPduType, uint32_t>> refusals_;  // By sender.
};

}  // namespace rtcimp

#endif  // WYL_WYLCOMMON_MODULE_PDURECEIVER_H_
