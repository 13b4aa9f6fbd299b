#include <algorithm>
#include <utility>

#include "wyl/annotation/annotationobject.h"
#include "wyl/annotation/toolfacts.h"

/// Annotations as room messages.
namespace rtcimp {
namespace {

room_pdu::color toPdu(Color color) {
  room_pdu::color message;
  message.set_a(color.a);
  message.set_r(color.r);
  message.set_g(color.g);
  message.set_b(color.b);
  return message;
}

Color fromPdu(const room_pdu::color& message) {
  return {static_cast<uint8_t>(message.r()), static_cast<uint8_t>(message.g()), static_cast<uint8_t>(message.b()),
          static_cast<uint8_t>(message.a())};
}

room_pdu::Point toPdu(tagPoint point) {
  room_pdu::Point message;
  message.set_x(point.x);
  message.set_y(point.y);
  return message;
}

tagPoint fromPdu(const room_pdu::Point& message) { return {message.x(), message.y()}; }

constexpr std::pair<LineArrow, room_pdu::LineArrow> kArrows[] = {
    {LineArrow::begin, room_pdu::begin},
    {LineArrow::end, room_pdu::end},
    {LineArrow::both, room_pdu::arrow2},
};

room_pdu::LineArrow toPdu(LineArrow arrow) {
  const auto found = std::ranges::find(kArrows, arrow, [](const auto& entry) { return entry.first; });
  return found != std::end(kArrows) ? found->second : room_pdu::none;
}

LineArrow fromPdu(room_pdu::LineArrow arrow) {
  const auto found = std::ranges::find(kArrows, arrow, [](const auto& entry) { return entry.second; });
  return found != std::end(kArrows) ? found->first : LineArrow::none;
}

tagPoint moved(tagPoint point, int64_t x, int64_t y) {
  return rounded({static_cast<double>(point.x + x), static_cast<double>(point.y + y)});
}

/// Senders give the place that a turned image would have unturned.
bool isTurned(const room_pdu::ImgInfo& image) { return image.rotate() == 90 || image.rotate() == 270; }

}  // namespace

void AnnotationObject::CopyDataToPdu(room_pdu::AnnotationObject& message) const {
  message.set_objectid(objectId);
  message.set_annotationid(annotationId);
  message.set_ownernodeid(0);
  message.set_owneruserid(userId);
  message.set_type(qelv::wyl::factsOf(toolType).message);
  message.set_arrow(toPdu(style.arrow));
  message.set_linewidth(style.width);
  *message.mutable_linecolor() = toPdu(style.line);
  *message.mutable_fillcolor() = toPdu(style.fill);
  room_pdu::Rect& rect = *message.mutable_objectrect();
  rect.set_left(objectRect.left);
  rect.set_right(objectRect.right);
  rect.set_top(objectRect.top);
  rect.set_bottom(objectRect.bottom);
}

void AnnotationObject::CopyDataFromPdu(const room_pdu::AnnotationObject& message) {
  objectId = message.objectid();
  annotationId = message.annotationid();
  userId = message.owneruserid();
  style = {message.linewidth(), fromPdu(message.arrow()), fromPdu(message.linecolor()), fromPdu(message.fillcolor())};
  const room_pdu::Rect& rect = message.objectrect();
  objectRect = {rect.left(), rect.top(), rect.right(), rect.bottom()};
}

void Annotation2Point::CopyDataTo(room_pdu::Annotation2Point& message) const {
  CopyDataToPdu(*message.mutable_objectbase());
  *message.mutable_start() = toPdu(toShared(start));
  *message.mutable_end() = toPdu(toShared(end));
}

void Annotation2Point::CopyDataFrom(const room_pdu::Annotation2Point& message) {
  CopyDataFromPdu(message.objectbase());
  start = toDisplay(fromPdu(message.start()));
  end = toDisplay(fromPdu(message.end()));
}

bool Annotation2Point::CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const {
  CopyDataTo(*message.mutable_ann2pt());
  return true;
}

bool Annotation2Point::CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) {
  CopyDataFrom(message.ann2pt());
  return message.has_ann2pt();
}

bool AnnotationTxt::CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const {
  Annotation2Point::CopyDataTo(*message.mutable_txt()->mutable_objectbase());
  room_pdu::TextInfo& sent = *message.mutable_txt()->mutable_txi();
  sent = text;
  sent.set_fontsize(text.fontsize());  // What is required is there.
  *sent.mutable_fontcolor() = toPdu(fromPdu(text.fontcolor()));
  for (int line = 0; line < sent.txs_size(); ++line) {
    sent.mutable_txs(line)->set_line(line + 1);
    sent.mutable_txs(line)->set_content(text.txs(line).content());
  }
  return true;
}

bool AnnotationTxt::CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) {
  Annotation2Point::CopyDataFrom(message.txt().objectbase());
  text = message.txt().txi();
  return message.has_txt();
}

bool AnnotationImg::CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const {
  if (!image) return false;
  CopyDataToPdu(*message.mutable_img()->mutable_objectbase());
  room_pdu::ImgInfo& sent = *message.mutable_img()->mutable_im();
  sent.set_id(image->id());
  sent.set_layer(image->layer());
  sent.set_boder(image->boder());
  sent.set_has_select(false);
  sent.set_rotate(image->rotate());
  sent.set_file_url(image->file_url());
  sent.set_extenddata(image->file_url());
  const tagPoint from = toShared(start), to = toShared(end);
  const int64_t width = int64_t{to.x} - from.x, height = int64_t{to.y} - from.y;
  const int64_t shift = isTurned(sent) ? (width - height) / 2 : 0;
  const tagPoint corner = moved(from, shift, -shift);
  const tagPoint size = isTurned(sent) ? moved({}, height, width) : moved({}, width, height);
  sent.set_x(corner.x);
  sent.set_y(corner.y);
  sent.set_w(size.x);
  sent.set_h(size.y);
  return true;
}

bool AnnotationImg::CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) {
  CopyDataFromPdu(message.img().objectbase());
  const room_pdu::ImgInfo& im = message.img().im();
  const int64_t width = isTurned(im) ? im.h() : im.w(), height = isTurned(im) ? im.w() : im.h();
  const int64_t shift = isTurned(im) ? (height - width) / 2 : 0;
  const tagPoint corner = moved({im.x(), im.y()}, shift, -shift);
  start = toDisplay(corner);
  end = toDisplay(moved(corner, width, height));
  image = im;
  return message.has_img();
}

bool AnnotationMultiPoint::CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const {
  CopyDataToPdu(*message.mutable_annmutlipt()->mutable_objectbase());
  for (const Spot point : points) *message.mutable_annmutlipt()->add_points() = toPdu(toShared(point));
  return true;
}

bool AnnotationMultiPoint::CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) {
  CopyDataFromPdu(message.annmutlipt().objectbase());
  points.clear();
  for (const room_pdu::Point& point : message.annmutlipt().points()) points.push_back(toDisplay(fromPdu(point)));
  return message.has_annmutlipt();
}

bool AnnotationEraser::CopyDataTo(room_pdu::UpdateAnnotationMsg& message) const {
  CopyDataToPdu(*message.mutable_annlist()->mutable_objectbase());
  for (const std::string& id : erasedIds_) message.mutable_annlist()->add_eraserids(id);
  return true;
}

bool AnnotationEraser::CopyDataFrom(const room_pdu::UpdateAnnotationMsg& message) {
  CopyDataFromPdu(message.annlist().objectbase());
  erasedIds_.assign(message.annlist().eraserids().begin(), message.annlist().eraserids().end());
  return message.has_annlist();
}

}  // namespace rtcimp
