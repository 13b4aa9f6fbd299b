#include "tests/service/boards.h"

#include "tests/service/pdu.h"

namespace wyltest {
namespace {

constexpr uint32_t kAdd = 1;
constexpr uint32_t kRemove = 2;

std::string boardOf(const room_pdu::Packet& pdu) {
  return pdu.type() == room_pdu::UPDATE_BOARD_MSG ? bodyOf<room_pdu::UpdateBoardMsg>(pdu).boardid()
                                                  : bodyOf<room_pdu::UpdateAnnotationMsg>(pdu).objectid();
}

/// The owner of a board may tell what others have drawn.
std::string drawerOf(const room_pdu::UpdateAnnotationMsg& message) {
  for (const room_pdu::AnnotationObject* const object :
       {&message.ann2pt().objectbase(), &message.annmutlipt().objectbase(), &message.txt().objectbase().objectbase(),
        &message.img().objectbase()}) {
    if (!object->owneruserid().empty()) return object->owneruserid();
  }
  return message.operuserid();
}

}  // namespace

void Boards::add(const room_pdu::Packet& pdu, const std::string& sender) {
  if (pdu.type() == room_pdu::UPDATE_ANNOTATION_MSG) {
    if (bodyOf<room_pdu::UpdateAnnotationMsg>(pdu).operuserid() == sender) addDrawn(pdu);
    return;
  }
  const auto message = bodyOf<room_pdu::UpdateBoardMsg>(pdu);
  if (message.operuserid() != sender || owners_.try_emplace(message.boardid(), sender).first->second != sender) return;
  if (message.opertype() == kRemove) forget(message.boardid());
  story_.push_back(pdu);
}

void Boards::addDrawn(const room_pdu::Packet& pdu) {
  const auto message = bodyOf<room_pdu::UpdateAnnotationMsg>(pdu);
  const std::string drawer = drawerOf(message);
  Drawing& drawing = drawings_[{message.objectid(), drawer}];
  if (message.annotationtype() == room_pdu::annotation_tool_clear) {
    if (drawing.cleared.number != 0) story_.erase(drawing.cleared.place);
    return tell(pdu, drawing.cleared);
  }
  if (message.opertype() != kAdd) {
    story_.push_back(pdu);
    return;
  }
  Told& told = drawing.objects[message.annotationid()];
  const bool isKnown = told.number != 0;
  if (isKnown && drawer != message.operuserid()) return;  // Nobody believes it any more.
  if (isKnown && told.number < drawing.cleared.number) story_.erase(told.place);
  tell(pdu, told);
}

void Boards::tell(const room_pdu::Packet& pdu, Told& told) { told = {story_.insert(story_.end(), pdu), ++lastNumber_}; }

void Boards::forget(const std::string& boardId) {
  story_.remove_if([&](const room_pdu::Packet& pdu) { return boardOf(pdu) == boardId; });
  std::erase_if(drawings_, [&](const auto& entry) { return entry.first.first == boardId; });
}

void Boards::clear() {
  story_.clear();
  owners_.clear();
  drawings_.clear();
}

}  // namespace wyltest
