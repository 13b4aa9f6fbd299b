#include "wyl/annotation/annotationobject.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "wyl/annotation/toolfacts.h"

namespace rtcimp {
namespace {

using qelv::wyl::factsOf;
using Kind = qelv::wyl::ToolFacts::Kind;

/// Around all points.
tagRect boundsOf(const std::vector<Spot>& points) {
  using Limits = std::numeric_limits<int32_t>;
  if (points.empty()) return {};
  tagRect bounds = {Limits::max(), Limits::max(), Limits::min(), Limits::min()};
  for (const Spot spot : points) {
    const tagPoint point = rounded(spot);
    bounds.left = std::min(bounds.left, point.x);
    bounds.top = std::min(bounds.top, point.y);
    bounds.right = std::max(bounds.right, point.x);
    bounds.bottom = std::max(bounds.bottom, point.y);
  }
  return bounds;
}

}  // namespace

std::shared_ptr<AnnotationObject> AnnotationObject::Create(ToolType type) {
  const auto object = [type]() -> std::shared_ptr<AnnotationObject> {
    switch (factsOf(type).kind) {
      case Kind::nothing:
        return nullptr;
      case Kind::line:
      case Kind::area:
      case Kind::mark:
        return std::make_shared<Annotation2Point>();
      case Kind::stroke:
      case Kind::polygon:
        return std::make_shared<AnnotationMultiPoint>();
      case Kind::text:
        return std::make_shared<AnnotationTxt>();
      case Kind::image:
        return std::make_shared<AnnotationImg>();
      case Kind::eraser:
        return std::make_shared<AnnotationEraser>();
    }
  }();
  if (object) object->toolType = type;
  return object;
}

void AnnotationObject::CopyShapeFrom(const AnnotationObject& other) {
  moveTo(other.surface_);
  forgetText();
  copyShape(other);
  share = other.share;  // It may have grown.
}

void AnnotationObject::update(const AnnotationObject& other) {
  CopyShapeFrom(other);
  style = other.style;
  objectRect = other.objectRect;
  sequence = other.sequence;
  isEarlier = other.isEarlier;
}

void AnnotationObject::fillInRect() {
  if (objectRect.isEmpty()) objectRect = bounds();
}

void AnnotationObject::moveTo(const Surface& surface) {
  if (surface == surface_) return;
  surface_.shared = surface.shared;
  surface_.isZoomed = surface.isZoomed;
  setDisplayRect(surface.display);
}

void AnnotationObject::setDisplayRect(const tagRect& display) {
  forgetText();
  if (!surface_.display.isEmpty() && !display.isEmpty() && display != surface_.display) follow(display);
  if (surface_.display.isEmpty() || !display.isEmpty()) surface_.display = display;
}

Spot AnnotationObject::followed(Spot spot, const tagRect& display) const {
  const tagRect& before = surface_.display;
  if (surface_.isZoomed) return scaled(spot, before, display);
  return {spot.x + display.left - before.left, spot.y + display.top - before.top};
}

/// Lines are thin, and hands are not steady.
bool AnnotationObject::hitTest(tagPoint from, tagPoint to) const {
  constexpr double kNear = 8;
  return outline().isTouched(from, to, std::max(style.width / 2., kNear));
}

/// The far edges lie outside of the shape.
tagRect Annotation2Point::bounds() const {
  const tagRect bounds = boundsOf({start, end});
  const tagPoint corner = rounded({bounds.right + 1., bounds.bottom + 1.});
  return {bounds.left, bounds.top, corner.x, corner.y};
}

void Annotation2Point::follow(const tagRect& display) {
  start = followed(start, display);
  end = followed(end, display);
  objectRect = bounds();
}

void Annotation2Point::copyShape(const AnnotationObject& other) {
  if (const auto* const shape = dynamic_cast<const Annotation2Point*>(&other)) {
    start = shape->start;
    end = shape->end;
    objectRect = bounds();
  }
}

/// Texts and images fill their box.
Outline Annotation2Point::outline() const {
  const Kind kind = factsOf(toolType).kind;
  const bool isFilled = kind == Kind::text || kind == Kind::image || style.fill.a != 0;
  return {outlineOf(toolType, start, end), isFilled};
}

void AnnotationTxt::copyShape(const AnnotationObject& other) {
  Annotation2Point::copyShape(other);
  if (const auto* const shape = dynamic_cast<const AnnotationTxt*>(&other)) text = shape->text;
}

void AnnotationImg::copyShape(const AnnotationObject& other) {
  Annotation2Point::copyShape(other);
  const auto* const shape = dynamic_cast<const AnnotationImg*>(&other);
  if (!shape) return;
  const bool isSame = image && shape->image && image->file_url() == shape->image->file_url();
  if (!isSame) localFile_ = shape->localFile_;
  image = shape->image;
}

void AnnotationImg::setUrl(const std::string& url) {
  forgetText();
  image->set_file_url(url);
}

void AnnotationImg::SetLocalFile(const std::string& file) {
  forgetText();
  localFile_ = file;
}

tagRect AnnotationMultiPoint::bounds() const { return boundsOf(points); }

void AnnotationMultiPoint::follow(const tagRect& display) {
  for (Spot& point : points) point = followed(point, display);
  objectRect = bounds();
}

void AnnotationMultiPoint::copyShape(const AnnotationObject& other) {
  if (const auto* const shape = dynamic_cast<const AnnotationMultiPoint*>(&other)) {
    points = shape->points;
    objectRect = bounds();
  }
}

Outline AnnotationMultiPoint::outline() const {
  Outline outline = {points, style.fill.a != 0};
  if (factsOf(toolType).kind == Kind::polygon && !points.empty()) outline.points.push_back(points.front());
  return outline;
}

AnnotationEraser::AnnotationEraser(Objects erased) : AnnotationEraser() {
  toolType = ToolType::eraser_line;
  setErasedObjects(std::move(erased));
}

void AnnotationEraser::setErasedObjects(Objects objects) {
  erased_ = std::move(objects);
  erasedIds_.clear();
  for (const auto& object : erased_) erasedIds_.push_back(object->objectId);
}

void AnnotationEraser::show(bool isShown) const {
  for (const auto& object : erased_) object->isShown = isShown;
}

}  // namespace rtcimp
