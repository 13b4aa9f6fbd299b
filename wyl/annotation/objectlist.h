#ifndef WYL_ANNOTATION_OBJECTLIST_H_
#define WYL_ANNOTATION_OBJECTLIST_H_

#include <list>
#include <memory>
#include <string>
#include <unordered_map>

#include "wyl/annotation/annotationobject.h"

namespace rtcimp {

/// Objects in the order in which they were added, which are found by their `annotationId` among thousands. Those
/// without an id are not found; of the others no two have the same, and it does not change while they are in a list.
class ObjectList {
 public:
  using Object = std::shared_ptr<AnnotationObject>;

  const std::list<Object>& all() const { return objects_; }

  void add(const Object& object);

  // Null when there is none.
  Object find(const std::string& annotationId) const;
  Object take(const std::string& annotationId);
  Object takeLast();

  void clear();

 private:
  std::list<Object> objects_;
  std::unordered_map<std::string, std::list<Object>::iterator> byId_;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_OBJECTLIST_H_
