#include "tests/service/boards.h"

#include "tests/service/pdu.h"

namespace wyltest {
namespace {

constexpr uint32_t kAdd = 1;
constexpr uint32_t kRemove = 2;
constexpr uint32_t kUpdate = 3;

/// Of what one participant says. What ends something may be as much again, so that nobody sees what is gone.
constexpr size_t kMost = 64 << 20;

size_t sizeOf(const room_pdu::Packet& pdu) {
  constexpr size_t kPacket = 100;  // Beside its body, about.
  return kPacket + pdu.body().size();
}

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
  if (message.operuserid() != sender) return;
  if (message.opertype() != kUpdate && owners_.try_emplace(message.boardid(), sender).first->second != sender) return;
  if (message.opertype() == kRemove) forget(message.boardid());
  if (hasRoomFor(pdu, /*isEnd=*/message.opertype() == kRemove)) keep(pdu);
}

void Boards::addDrawn(const room_pdu::Packet& pdu) {
  const auto message = bodyOf<room_pdu::UpdateAnnotationMsg>(pdu);
  const std::string drawer = drawerOf(message);
  const bool isClear = message.annotationtype() == room_pdu::annotation_tool_clear;
  if (!hasRoomFor(pdu, isClear)) return;
  Drawing& drawing = drawings_[{message.objectid(), drawer}];
  if (isClear) {
    if (drawing.cleared.number != 0) drop(drawing.cleared.place);
    return tell(pdu, drawing.cleared);
  }
  if (message.opertype() != kAdd) {
    keep(pdu);
    return;
  }
  Told& told = drawing.objects[message.annotationid()];
  const bool isKnown = told.number != 0;
  if (isKnown && drawer != message.operuserid()) return;  // Nobody believes it any more.
  if (isKnown && told.number < drawing.cleared.number) drop(told.place);
  tell(pdu, told);
}

void Boards::tell(const room_pdu::Packet& pdu, Told& told) { told = {keep(pdu), ++lastNumber_}; }

bool Boards::hasRoomFor(const room_pdu::Packet& pdu, bool isEnd) {
  return kept_[pdu.src()] + sizeOf(pdu) <= (isEnd ? 2 * kMost : kMost);
}

Boards::Story::iterator Boards::keep(const room_pdu::Packet& pdu) {
  kept_[pdu.src()] += sizeOf(pdu);
  return story_.insert(story_.end(), pdu);
}

Boards::Story::iterator Boards::drop(Story::iterator place) {
  kept_[place->src()] -= sizeOf(*place);
  return story_.erase(place);
}

void Boards::forget(const std::string& boardId) {
  for (auto place = story_.begin(); place != story_.end();) {
    boardOf(*place) == boardId ? place = drop(place) : ++place;
  }
  std::erase_if(drawings_, [&](const auto& entry) { return entry.first.first == boardId; });
}

void Boards::clear() {
  story_.clear();
  kept_.clear();
  owners_.clear();
  drawings_.clear();
}

}  // namespace wyltest
