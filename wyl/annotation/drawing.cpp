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

void addTexts(const ObjectHistory& history, const Surface& surface, std::vector<std::string>& jsons) {
  const auto add = [&](const ObjectHistory::Objects& objects) {
    jsons.reserve(jsons.size() + objects.size());
    for (const auto& object : objects) {
      if (!object->isShown) continue;
      object->moveTo(surface);
      jsons.push_back(object->CopyDataToJson());
    }
  };
  add(history.getAllInOrder());
  add(history.getHighlights());
}

}  // namespace rtcimp
