#include "wyl/annotation/objecthistory.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <tuple>
#include <utility>

#include "wyl/annotation/toolfacts.h"

namespace rtcimp {

using Object = ObjectHistory::Object;
using Objects = ObjectHistory::Objects;

namespace {

AnnotationEraser* asEraser(const Object& object) { return dynamic_cast<AnnotationEraser*>(object.get()); }

}  // namespace

/// Who removes that many has something else in mind than to draw.
void ObjectHistory::noteGone(Drawing& drawing, const std::string& annotationId) {
  constexpr size_t kMost = 1'000'000;
  if (drawing.gone.size() == kMost) drawing.gone.clear();
  drawing.gone.insert(std::hash<std::string>()(annotationId));
  forgetDrawer(annotationId);
}

void ObjectHistory::noteDrawer(const std::string& annotationId) {
  if (!annotationId.empty()) ++drawers_[annotationId];
}

void ObjectHistory::forgetDrawer(const std::string& annotationId) {
  const auto drawers = drawers_.find(annotationId);
  if (drawers != drawers_.end() && --drawers->second == 0) drawers_.erase(drawers);
}

void ObjectHistory::clear(Drawing& drawing) {
  for (const ObjectList* const list : {&drawing.shown, &drawing.undone}) {
    for (const Object& object : list->all()) noteGone(drawing, object->annotationId);
  }
  drawing.shown.clear();
  drawing.undone.clear();
  setHighlight(drawing, nullptr);
}

/// Somebody whose numbers make such leaps wants to reach the end of them.
void ObjectHistory::takePlace(AnnotationObject& object) {
  constexpr uint64_t kLongestLeap = uint64_t{1} << 32;
  if (object.sequence == 0 || object.sequence > lastSequence_ + kLongestLeap) object.sequence = lastSequence_ + 1;
  lastSequence_ = std::max(lastSequence_, object.sequence);
}

void ObjectHistory::add(Drawing& drawing, const Object& object) {
  const Object shown = drawing.shown.find(object->annotationId);
  const Object known = shown ? shown : drawing.undone.take(object->annotationId);
  if (known && object->sequence == 0) object->sequence = known->sequence;
  takePlace(*object);
  if (known) {  // An eraser may know it, too.
    known->update(*object);
    known->isShown = true;
  } else {
    drawing.gone.erase(std::hash<std::string>()(object->annotationId));
    noteDrawer(object->annotationId);
  }
  if (!shown) drawing.shown.add(known ? known : object);
}

Object ObjectHistory::setHighlight(Drawing& drawing, const Object& object) {
  if (drawing.highlight) forgetDrawer(drawing.highlight->annotationId);
  if (object) noteDrawer(object->annotationId);
  return std::exchange(drawing.highlight, object);
}

void ObjectHistory::addMyAnnotation(const Object& object) {
  const bool isMark = isHighlight(object->toolType);
  setHighlight(mine_, isMark ? object : nullptr);
  if (!isMark) add(mine_, object);
}

void ObjectHistory::addEarlier(const Object& object) {
  object->isEarlier = true;
  add(mine_, object);
}

Objects ObjectHistory::clearEarlier() {
  Objects earlier = getMyAnnotation();
  std::erase_if(earlier, [](const Object& object) { return !object->isEarlier; });
  for (const Object& object : earlier) removeOtherAnnotation(/*userId=*/"", object->annotationId, /*takeOut=*/true);
  return earlier;
}

void ObjectHistory::addOtherAnnotation(const Object& object, bool withStyle) {
  Drawing& drawing = others_[object->userId];
  const bool isMark = isHighlight(object->toolType);
  setHighlight(drawing, isMark ? object : nullptr);
  if (isMark) return;
  if (AnnotationEraser* const eraser = asEraser(object)) resolve(*eraser);
  const Object known = withStyle ? nullptr : drawing.shown.find(object->annotationId);
  known ? known->CopyShapeFrom(*object) : add(drawing, object);
}

Object ObjectHistory::takeHighlight(const std::string& userId) {
  Drawing* const drawing = find(userId);
  return drawing ? setHighlight(*drawing, nullptr) : nullptr;
}

ObjectHistory::Drawing* ObjectHistory::find(const std::string& userId) {
  if (userId.empty()) return &mine_;
  const auto found = others_.find(userId);
  return found != others_.end() ? &found->second : nullptr;
}

Object ObjectHistory::findObject(const std::string& userId, const std::string& annotationId) const {
  const Drawing* const drawing = find(userId);
  if (!drawing) return nullptr;
  const Object object = drawing->shown.find(annotationId);
  return object ? object : drawing->undone.find(annotationId);
}

bool ObjectHistory::isSeen(const std::string& userId, const AnnotationObject& object) const {
  const Drawing* const drawing = find(userId);
  if (!drawing || !object.isShown) return false;
  return drawing->highlight.get() == &object || drawing->shown.find(object.annotationId).get() == &object;
}

bool ObjectHistory::isOthers(const std::string& userId, const std::string& annotationId) const {
  const auto drawers = drawers_.find(annotationId);
  if (drawers == drawers_.end()) return false;
  const Drawing* const drawing = find(userId);
  const bool isMark = drawing && drawing->highlight && drawing->highlight->annotationId == annotationId;
  return drawers->second > (isMark ? 1 : 0) + (findObject(userId, annotationId) ? 1 : 0);
}

bool ObjectHistory::knows(const std::string& userId, const std::string& annotationId) const {
  const Drawing* const drawing = find(userId);
  return drawing && (drawing->shown.find(annotationId) || drawing->undone.find(annotationId) ||
                     drawing->gone.contains(std::hash<std::string>()(annotationId)));
}

bool ObjectHistory::hasDrawn(const std::string& userId) const {
  const Drawing* const drawing = find(userId);
  return drawing && !(drawing->shown.all().empty() && drawing->undone.all().empty() && drawing->gone.empty());
}

Object ObjectHistory::otherUndo(const std::string& userId) {
  Drawing* const drawing = find(userId);
  return drawing ? undo(*drawing) : nullptr;
}

Object ObjectHistory::otherRedo(const std::string& userId) {
  Drawing* const drawing = find(userId);
  return drawing ? redo(*drawing) : nullptr;
}

/// Of an eraser that was received only the ids are known.
void ObjectHistory::resolve(AnnotationEraser& eraser) const {
  Objects erased;
  for (const std::string& id : eraser.getErasedIds()) {
    if (Object object = findAnybodys(id)) erased.push_back(std::move(object));
  }
  eraser.setErasedObjects(std::move(erased));
  eraser.hideErased();
}

Object ObjectHistory::findAnybodys(const std::string& annotationId) const {
  if (!drawers_.contains(annotationId)) return nullptr;
  if (Object object = mine_.shown.find(annotationId)) return object;
  for (const auto& [userId, drawing] : others_) {
    if (Object object = drawing.shown.find(annotationId)) return object;
  }
  return mine_.undone.find(annotationId);
}

Object ObjectHistory::undo(Drawing& drawing) {
  Object object = drawing.shown.takeLast();
  if (!object) return nullptr;
  drawing.undone.add(object);
  if (const AnnotationEraser* const eraser = asEraser(object)) eraser->showErased();
  return object;
}

Object ObjectHistory::redo(Drawing& drawing) {
  Object object = drawing.undone.takeLast();
  if (!object) return nullptr;
  drawing.shown.add(object);
  if (const AnnotationEraser* const eraser = asEraser(object)) eraser->hideErased();
  return object;
}

bool ObjectHistory::removeAnnotation(const std::string& annotationId) {
  if (mine_.highlight && mine_.highlight->annotationId == annotationId) {
    setHighlight(mine_, nullptr);
    return true;
  }
  const Object object = mine_.shown.find(annotationId);
  if (!object) return false;
  const auto eraser = std::make_shared<AnnotationEraser>(Objects{object});
  eraser->hideErased();
  addMyAnnotation(eraser);
  return true;
}

Object ObjectHistory::removeOtherAnnotation(const std::string& userId, const std::string& annotationId, bool takeOut) {
  Drawing* const owner = find(userId);
  if (!owner) return nullptr;
  Drawing& drawing = *owner;
  if (drawing.highlight && drawing.highlight->annotationId == annotationId) {
    return setHighlight(drawing, nullptr);
  }
  Object object = takeOut ? drawing.shown.take(annotationId) : drawing.shown.find(annotationId);
  if (!object) return nullptr;
  if (takeOut) noteGone(drawing, annotationId);
  object->isShown = false;
  return object;
}

void ObjectHistory::clearAll() {
  clearMyAll();
  clearOthers();
}

void ObjectHistory::clearOthers() {
  for (auto& [userId, drawing] : others_) clear(drawing);
}

void ObjectHistory::clearOtherUser(const std::string& userId) {
  if (Drawing* const drawing = find(userId)) clear(*drawing);
}

Objects ObjectHistory::getMyAnnotation() const {
  const auto& objects = mine_.shown.all();
  return {objects.begin(), objects.end()};
}

Objects ObjectHistory::getOtherAnnotation() const {
  Objects objects;
  for (const auto& [userId, drawing] : others_) {
    objects.insert(objects.end(), drawing.shown.all().begin(), drawing.shown.all().end());
  }
  return objects;
}

Objects ObjectHistory::getAllInOrder() const {
  Objects objects = getMyAnnotation();
  std::ranges::move(getOtherAnnotation(), std::back_inserter(objects));
  // Who joins anew may give a number once more, before he has heard of his earlier drawings.
  const auto place = [](const Object& object) {
    return std::tie(object->sequence, object->userId, object->annotationId);
  };
  std::ranges::stable_sort(objects, {}, place);
  return objects;
}

Objects ObjectHistory::getHighlights() const {
  Objects objects;
  if (mine_.highlight) objects.push_back(mine_.highlight);
  for (const auto& [userId, drawing] : others_) {
    if (drawing.highlight) objects.push_back(drawing.highlight);
  }
  return objects;
}

Objects ObjectHistory::eraseAt(const Surface& surface, tagPoint from, tagPoint to) {
  Objects hit;
  for (const Object& object : mine_.shown.all()) {
    if (!object->isShown) continue;
    object->moveTo(surface);
    if (object->hitTest(from, to)) hit.push_back(object);
  }
  std::ranges::sort(hit, {}, [](const Object& object) { return object->sequence; });
  for (const Object& object : hit) object->isShown = false;
  return hit;
}

}  // namespace rtcimp
