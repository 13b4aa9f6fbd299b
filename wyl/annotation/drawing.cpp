#include "wyl/annotation/drawing.h"

#include "wyl/annotation/toolfacts.h"

namespace rtcimp {

using Kind = qelv::wyl::ToolFacts::Kind;

bool isVisible(const AnnotationObject& object, size_t fewestPoints) {
  if (const auto* const stroke = dynamic_cast<const AnnotationMultiPoint*>(&object)) {
    return stroke->points.size() >= fewestPoints;
  }
  const auto* const shape = dynamic_cast<const Annotation2Point*>(&object);
  const Kind kind = qelv::wyl::factsOf(object.toolType).kind;
  const bool isPlace = kind == Kind::mark || kind == Kind::text;
  return isPlace || (shape && shape->start != shape->end);
}

qelv::wyl::DrawnTexts textsOf(const ObjectHistory& history, const Surface& surface) {
  qelv::wyl::DrawnTexts texts;
  const auto add = [&](const ObjectHistory::Objects& objects) {
    for (const auto& object : objects) {
      if (!object->isShown) continue;
      object->moveTo(surface);
      texts.push_back(object->text());
    }
  };
  add(history.getAllInOrder());
  add(history.getHighlights());
  return texts;
}

}  // namespace rtcimp
