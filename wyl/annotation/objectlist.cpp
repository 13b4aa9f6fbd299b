/*
 * Keeps the objects in a linked list for their order, and for each id an iterator into it, so that
 * taking one from the middle needs no search; both must change together.
 */
#include "wyl/annotation/objectlist.h"

#include <iterator>
#include <utility>

namespace rtcimp {

using Object = ObjectList::Object;

void ObjectList::add(const Object& object) {
  objects_.push_back(object);
  if (!object->annotationId.empty()) byId_[object->annotationId] = std::prev(objects_.end());
}

Object ObjectList::find(const std::string& annotationId) const {
  const auto found = byId_.find(annotationId);
  return found != byId_.end() ? *found->second : nullptr;
}

Object ObjectList::take(const std::string& annotationId) {
  const auto found = byId_.extract(annotationId);
  if (found.empty()) return nullptr;
  // The extracted node still holds the iterator, so the object can be moved out before its entry
  // goes.
  const Object object = std::move(*found.mapped());
  objects_.erase(found.mapped());
  return object;
}

Object ObjectList::takeLast() {
  if (objects_.empty()) return nullptr;
  const Object last = std::move(objects_.back());
  objects_.pop_back();
  byId_.erase(last->annotationId);
  return last;
}

void ObjectList::clear() {
  objects_.clear();
  byId_.clear();
}

}  // namespace rtcimp
