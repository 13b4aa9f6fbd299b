#include "wyl/annotation/objecthistory.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "wyl/annotation/annotationtypes.h"

namespace rtcimp {

using Object = ObjectHistory::Object;
using Objects = ObjectHistory::Objects;

namespace {

AnnotationEraser* asEraser(const Object& object) { return dynamic_cast<AnnotationEraser*>(object.get()); }

}  // namespace

/// Who removes that many has something else in mind than to draw.
void ObjectHistory::Drawing::noteGone(const std::string& annotationId) {
  constexpr size_t kMost = 1'000'000;
  if (gone.size() == kMost) gone.clear();
  gone.insert(std::hash<std::string>()(annotationId));
}

void ObjectHistory::Drawing::clear() {
  for (const ObjectList* const list : {&shown, &undone}) {
    for (const Object& object : list->all()) noteGone(object->annotationId);
  }
  shown.clear();
  undone.clear();
}

void ObjectHistory::add(Drawing& drawing, const Object& object) {
  if (const Object known = drawing.shown.find(object->annotationId)) {
    known->update(*object);
    known->isShown = true;
    return;
  }
  drawing.gone.erase(std::hash<std::string>()(object->annotationId));
  const Object undone = drawing.undone.take(object->annotationId);
  if (!undone) return append(drawing, object);
  undone->update(*object);  // An eraser may know it.
  append(drawing, undone);
}

void ObjectHistory::append(Drawing& drawing, const Object& object) {
  object->sequence = nextSequence_++;
  drawing.shown.add(object);
}

void ObjectHistory::addMyAnnotation(const Object& object) {
  if (isHighlight(object->toolType)) {
    mine_.highlight = object;
  } else {
    add(mine_, object);
  }
}

void ObjectHistory::addOtherAnnotation(const Object& object, bool withStyle) {
  Drawing& drawing = others_[object->userId];
  if (isHighlight(object->toolType)) {
    drawing.highlight = object;
    return;
  }
  if (AnnotationEraser* const eraser = asEraser(object)) resolve(*eraser);
  if (withStyle) return add(drawing, object);
  const Object known = drawing.shown.find(object->annotationId);
  known ? known->CopyShapeFrom(*object) : append(drawing, object);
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
  return drawing && object.isShown && drawing->shown.find(object.annotationId).get() == &object;
}

bool ObjectHistory::isOthers(const std::string& userId, const std::string& annotationId) const {
  const auto has = [&](const Drawing& drawing) {
    return drawing.shown.find(annotationId) || drawing.undone.find(annotationId) ||
           (drawing.highlight && drawing.highlight->annotationId == annotationId);
  };
  return (!userId.empty() && has(mine_)) ||
         std::ranges::any_of(others_, [&](const auto& entry) { return entry.first != userId && has(entry.second); });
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
    mine_.highlight = nullptr;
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
    return std::exchange(drawing.highlight, nullptr);
  }
  Object object = takeOut ? drawing.shown.take(annotationId) : drawing.shown.find(annotationId);
  if (!object) return nullptr;
  if (takeOut) drawing.noteGone(annotationId);
  object->isShown = false;
  return object;
}

void ObjectHistory::clearAll() {
  clearMyAll();
  clearOthers();
}

void ObjectHistory::clearOthers() {
  for (auto& [userId, drawing] : others_) drawing.clear();
}

void ObjectHistory::clearOtherUser(const std::string& userId) {
  if (Drawing* const drawing = find(userId)) drawing->clear();
}

Objects ObjectHistory::getOtherAnnotation() const {
  Objects objects;
  for (const auto& [userId, drawing] : others_) {
    objects.insert(objects.end(), drawing.shown.all().begin(), drawing.shown.all().end());
  }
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

template <typename Change>
void ObjectHistory::forEach(Change&& change) {
  const auto inDrawing = [&change](const Drawing& drawing) {
    std::ranges::for_each(drawing.shown.all(), change);
    std::ranges::for_each(drawing.undone.all(), change);
    if (drawing.highlight) change(drawing.highlight);
  };
  inDrawing(mine_);
  for (const auto& [userId, drawing] : others_) inDrawing(drawing);
}

void ObjectHistory::setSurface(const Surface& surface) {
  forEach([&surface](const Object& object) { object->moveTo(surface); });
}

Objects ObjectHistory::eraseAt(tagPoint from, tagPoint to) {
  Objects hit;
  std::ranges::copy_if(mine_.shown.all(), std::back_inserter(hit),
                       [&](const Object& object) { return object->isShown && object->hitTest(from, to); });
  std::ranges::sort(hit, {}, [](const Object& object) { return object->sequence; });
  for (const Object& object : hit) object->isShown = false;
  return hit;
}

}  // namespace rtcimp
