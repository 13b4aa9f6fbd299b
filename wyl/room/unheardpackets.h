#ifndef WYL_ROOM_UNHEARDPACKETS_H_
#define WYL_ROOM_UNHEARDPACKETS_H_

#include <cstddef>
#include <map>
#include <string>

#include "rtc_base/thread.h"
#include "wyl/pdu/packet.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylcommon/module/participantlimit.h"

namespace rtcimp {

/// How much of what participants have said waits for the application, which may be slow. Whoever floods it does not
/// fill the memory. On "SDKThread".
class UnheardPackets {
 public:
  UnheardPackets(rtc::Thread* workThread, rtc::Thread* signalThread,
                 const ParticipantLimit::Kind& most = ParticipantLimit::kUnheard)
      : workThread_(workThread), signalThread_(signalThread), limit_(most) {}

  /// To be asked before a packet causes any callbacks. False when too much waits already.
  bool mayAdd(const std::string& userId, room_pdu::RoomPduType type);
  /// Afterwards, with what they carry: a short packet may have caused many, or long ones.
  void add(const std::string& userId, size_t bytes);

 private:
  void waitForApplication();

  rtc::Thread* const workThread_;
  rtc::Thread* const signalThread_;
  ParticipantLimit limit_;
  std::map<std::string, size_t> awaited_, later_;  // Bytes by user.
  bool isWaiting_ = false;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_ROOM_UNHEARDPACKETS_H_
