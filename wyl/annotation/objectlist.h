#ifndef WYL_ANNOTATION_OBJECTLIST_H_
#define WYL_ANNOTATION_OBJECTLIST_H_

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "wyl/annotation/annotationobject.h"

namespace rtcimp {

/// Objects in the order in which they were added, which are found by their `annotationId` among thousands. Those
/// without an id are not found; that of the others stays as it is while it is in a list.
class ObjectList {
 public:
  using Object = std::shared_ptr<AnnotationObject>;

  const std::vector<Object>& all() const { return objects_; }

  void add(const Object& object);

  // Null when there is none.
  Object find(const std::string& annotationId) const;
  Object take(const std::string& annotationId);
  Object takeLast();

  void clear();

 private:
  std::vector<Object> objects_;
  std::unordered_map<std::string, Object> byId_;
};

}  // namespace rtcimp

#endif  // WYL_ANNOTATION_OBJECTLIST_H_
