#ifndef WYL_CHAT_CHATIMP_H_
#define WYL_CHAT_CHATIMP_H_

#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <vector>

#include "wyl/imchat.h"
#include "wyl/wylcommon/module/roommoduleinternal.h"

namespace rtcimp {

class ChatImp final : public RoomModuleInternal<qelv::wyl::IMChat> {
 public:
  using Message = qelv::wyl::Message;

  explicit ChatImp(RoomServices& room);

  int sendPublicMessage(const std::string& message) override;
  int sendPrivateMessage(const std::string& message, const std::string& userId) override;
  int getPublicHistoryMessage(bool latestFirst, uint32_t begin, uint32_t& count,
                              std::vector<Message>& messages) override;
  int getPrivateHistoryMessage(const std::string& userId, bool latestFirst, uint32_t begin, uint32_t& count,
                               std::vector<Message>& messages) override;

  void UnInit() override;

 private:
  using Conversation = std::deque<Message>;  // Oldest first.

  int send(room_pdu::RoomPduType type, uint32_t toNodeId, const std::string& text, Conversation& conversation);

  void HandlePublicMessage(const room_pdu::TextMsg& body, const qelv::wyl::User& sender);
  void HandlePrivateMessage(const room_pdu::TextMsg& body, const qelv::wyl::User& sender);

  // On "SDKThread".
  Conversation publicConversation_;
  std::map<std::string, Conversation> privateConversations_;  // By the id of the other user.
};

}  // namespace rtcimp

#endif  // WYL_CHAT_CHATIMP_H_
