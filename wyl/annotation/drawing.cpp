#include "wyl/annotation/drawing.h"

#include "wyl/annotation/annotationtypes.h"

namespace rtcimp {

using qelv::wyl::AnnotationToolType;

bool isVisible(const AnnotationObject& object, size_t fewestPoints) {
  if (object.toolType == AnnotationToolType::mouse) return false;
  if (const auto* const stroke = dynamic_cast<const AnnotationMultiPoint*>(&object)) {
    return stroke->points.size() >= fewestPoints;
  }
  const auto* const shape = dynamic_cast<const Annotation2Point*>(&object);
  const bool isPlace = isHighlight(object.toolType) || object.toolType == AnnotationToolType::txt;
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
