#include "wyl/annotation/objectlist.h"

#include <algorithm>
#include <iterator>

namespace rtcimp {

using Object = ObjectList::Object;

void ObjectList::add(const Object& object) {
  objects_.push_back(object);
  if (!object->annotationId.empty()) byId_[object->annotationId] = object;
}

Object ObjectList::find(const std::string& annotationId) const {
  const auto found = byId_.find(annotationId);
  return found != byId_.end() ? found->second : nullptr;
}

Object ObjectList::take(const std::string& annotationId) {
  const auto found = byId_.extract(annotationId);
  if (found.empty()) return nullptr;
  objects_.erase(std::ranges::find(objects_, found.mapped()));
  return found.mapped();
}

Object ObjectList::takeLast() {
  if (objects_.empty()) return nullptr;
  const Object last = objects_.back();
  objects_.pop_back();
  const auto found = byId_.find(last->annotationId);
  if (found != byId_.end() && found->second == last) byId_.erase(found);
  return last;
}

void ObjectList::clear() {
  objects_.clear();
  byId_.clear();
}

}  // namespace rtcimp
