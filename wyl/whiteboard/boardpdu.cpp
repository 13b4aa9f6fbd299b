#include "wyl/whiteboard/boardpdu.h"

#include <json/json.h>

#include <string>

#include "wyl/wylcommon/text/format.h"

namespace rtcimp {
namespace {

using qelv::wyl::tagColor;
using qelv::wyl::Whiteboard;

constexpr char kText[] = "desc";
constexpr char kToolImages[] = "usetoolimg";

/// The text of a board and a flag that has no field of its own.
std::string descriptionOf(const Whiteboard& board) {
  Json::Value description;
  description[kText] = board.desc;
  description[kToolImages] = board.usetoolimg;
  return description.toStyledString();
}

/// Others may have written just a text.
void readDescription(const std::string& text, Whiteboard& board) {
  board.desc = text;
  try {
    Json::Value description;
    if (!Json::Reader(Json::Features::strictMode()).parse(text, description) || !description.isObject()) return;
    const bool usesToolImages = description[kToolImages].asBool();
    board.desc = description[kText].asString();
    board.usetoolimg = usesToolImages;
  } catch (const Json::Exception& /*otherMembers*/) {
  }
}

tagColor toColor(const room_pdu::color& color) {
  const auto byte = [](int32_t channel) { return static_cast<uint8_t>(channel); };
  return {byte(color.r()), byte(color.g()), byte(color.b()), byte(color.a())};
}

}  // namespace

room_pdu::UpdateBoardMsg CopyBoardToPdu(BoardOperation operation, const Whiteboard& board,
                                        const qelv::wyl::User& sender) {
  room_pdu::UpdateBoardMsg message;
  message.set_opertype(static_cast<uint32_t>(operation));
  message.set_opernodeid(static_cast<int32_t>(sender.nodeId));
  message.set_operuserid(sender.userId);
  message.set_boardid(board.boardId);
  if (operation == BoardOperation::remove || operation == BoardOperation::close) return message;

  room_pdu::BoardObject& body = *message.mutable_board();
  body.set_objectid(board.boardId);
  body.set_ownernodeid(static_cast<int32_t>(sender.nodeId));
  body.set_owneruserid(sender.userId);
  body.set_width(static_cast<int32_t>(board.width));
  body.set_height(static_cast<int32_t>(board.height));
  body.set_title(board.title);
  body.set_description(descriptionOf(board));
  body.set_bgimage(board.bgUrl);
  body.mutable_bgcolor()->set_r(board.color.red());
  body.mutable_bgcolor()->set_g(board.color.green());
  body.mutable_bgcolor()->set_b(board.color.blue());
  body.mutable_bgcolor()->set_a(board.color.alpha());
  return message;
}

Whiteboard CopyBoardFromPdu(const room_pdu::UpdateBoardMsg& message) {
  const room_pdu::BoardObject& body = message.board();
  Whiteboard board;
  board.boardId = message.boardid();
  board.ownerId = body.owneruserid();
  board.title = body.title();
  readDescription(body.description(), board);
  board.bgUrl = body.bgimage();
  board.width = static_cast<uint32_t>(body.width());
  board.height = static_cast<uint32_t>(body.height());
  board.color = toColor(body.bgcolor());
  return board;
}

}  // namespace rtcimp

namespace qelv::wyl {

std::string Whiteboard::toString() const {
  char text[512];
  const size_t length = rtcimp::SafeSnprintf(
      text, sizeof(text), "boarid=%s,toolbar=%d,w*h=%d*%d,dw*dh=%d*%d,ownid=%s,parentid=%d,winid=%d", boardId.c_str(),
      toolbar, width, height, displayWidth, displayHeight, ownerId.c_str(), parentId, winId);
  return {text, length};
}

}  // namespace qelv::wyl
