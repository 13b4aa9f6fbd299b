/*
 * Turns what the own user draws over a shared screen into a message to the one who shares it, and
 * what others draw on the own screen into objects of the history. Going out, an object gets its
 * surface, user and id, is sent, and enters the history after that, so a failed send leaves
 * nothing there. Coming in, a message is an undo, a redo or an object in one of three forms. The
 * target must be set before anything is drawn, as an empty `targetUserId` means that nothing is
 * sent.
 */
#include "wyl/annotation/screendrawing.h"

#include <memory>
#include <utility>

#include "rtc_base/helpers.h"
#include "wyl/annotation/toolfacts.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

using qelv::wyl::User;
using room_pdu::UpdateAnnotationMsg;

// Objects know the messages about boards, which have a field for each form. A message about a screen holds just that.

std::string formOf(const AnnotationObject& object) {
  // An object that cannot be copied, or that sets none of the three forms, gives an empty string.
  UpdateAnnotationMsg message;
  if (!object.CopyDataTo(message)) return "";
  if (message.has_annlist()) return toBytes(message.annlist());
  if (message.has_annmutlipt()) return toBytes(message.annmutlipt());
  return message.has_ann2pt() ? toBytes(message.ann2pt()) : "";
}

google::protobuf::MessageLite* formFor(const AnnotationObject& object, UpdateAnnotationMsg& message) {
  if (dynamic_cast<const AnnotationEraser*>(&object)) return message.mutable_annlist();
  if (dynamic_cast<const AnnotationMultiPoint*>(&object)) return message.mutable_annmutlipt();
  return message.mutable_ann2pt();
}

}  // namespace

void ScreenDrawing::setAnnotationSize(int32_t width, int32_t height) {
  surface_.shared = {0, 0, width, height};
  // Until a display rectangle is known, the shared size stands in for it; one that was set before
  // stays.
  if (surface_.display.isEmpty()) surface_.display = surface_.shared;
}

void ScreenDrawing::setDisplayRect(const tagRect& display) { surface_.display = display; }

void ScreenDrawing::setZoomMode(bool isZoomed) { surface_.isZoomed = isZoomed; }

bool ScreenDrawing::isSelfTarget() const { return targetUserId.empty() || targetUserId == room_.getSelfUser().userId; }

int ScreenDrawing::add(const Object& object) {
  if (!isEraser(object->toolType) && !isVisible(*object, fewestPoints())) return kBoardFailure;
  object->setSurface(surface_);
  object->fillInRect();
  object->userId = room_.getSelfUser().userId;
  // Both ids are the same, because `send` overwrites `annotationId` with that of the screen:
  // `objectId` is what tells the receiver which object it is.
  object->objectId = object->annotationId = rtc::CreateRandomUuid();
  WYL_RETURN_IF_FAILED(send(*object));
  history_.addMyAnnotation(object);
  return WYL_Success;
}

int ScreenDrawing::eraseAt(tagPoint from, tagPoint to) {
  ObjectHistory::Objects hit = history_.eraseAt(surface_, from, to);
  if (hit.empty()) return WYL_Success;
  const auto eraser = std::make_shared<AnnotationEraser>(std::move(hit));
  const int result = add(eraser);
  // The history has hidden the hit objects already, so they are shown again when the eraser could
  // not be added.
  if (result != WYL_Success) eraser->showErased();
  return result;
}

/// There, it goes with the next object, such as an eraser.
void ScreenDrawing::removeHighlight() {
  const Object mark = history_.takeHighlight("");
  if (!mark) return;
  AnnotationEraser eraser({mark});
  eraser.userId = mark->userId;
  eraser.objectId = rtc::CreateRandomUuid();
  // Sent without `add`, so this eraser does not enter the history, where an undo would meet it.
  send(eraser);
}

int ScreenDrawing::send(const AnnotationObject& object) const {
  // On the own screen there is nobody to tell; success lets `add` go on to the history.
  if (isSelfTarget()) return WYL_Success;
  const User& target = room_.findUser(targetUserId);
  if (target.userId.empty()) return WYL_Error_Not_Found;

  // Here, the message names the screen and not the object.
  const Object sent = object.copy();
  // Changed on the copy, since the object itself goes into the history under its own id.
  sent->annotationId = targetId;
  room_pdu::AnnotationMsgInternal inner;
  inner.set_msg_type(qelv::wyl::factsOf(object.toolType).message);
  inner.set_annotation(formOf(*sent));
  inner.set_annotationid(targetId);
  inner.set_srcnodeid(static_cast<int32_t>(room_.getSelfUser().nodeId));
  inner.set_dstnodeid(static_cast<int32_t>(target.nodeId));
  room_pdu::AnnotationMsg message;
  message.set_msg_type(inner.msg_type());
  message.set_annotation(toBytes(inner));
  return room_.SendData(room_pdu::ANNOTATION_MSG, target.nodeId, message);
}

void ScreenDrawing::HandleAnnotation(const room_pdu::AnnotationMsgInternal& message, const std::string& userId,
                                     const DrawnBytes::Share& share) {
  if (message.msg_type() == room_pdu::annotation_tool_undo) return void(history_.otherUndo(userId));
  if (message.msg_type() == room_pdu::annotation_tool_redo) return void(history_.otherRedo(userId));
  const Object object = AnnotationObject::Create(toToolType(static_cast<int>(message.msg_type())));
  if (!object) return;
  object->setSurface(surface_);
  UpdateAnnotationMsg form;
  // `formFor` picks the field by the object's class, and parsing must fill it before
  // `CopyDataFrom` reads the whole message.
  const bool isRead = parseBody(message.annotation(), formFor(*object, form)) && object->CopyDataFrom(form);
  if (!isRead || object->objectId.empty()) {
    WYL_LOG_OF(this, WARNING) << "no object in a message. msg_type=" << message.msg_type();
    return;
  }
  object->userId = userId;
  object->annotationId = object->objectId;
  object->share = share;
  history_.addOtherAnnotation(object, /*withStyle=*/false);
}

}  // namespace rtcimp
