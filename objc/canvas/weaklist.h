#ifndef OBJC_CANVAS_WEAKLIST_H_
#define OBJC_CANVAS_WEAKLIST_H_

#include <list>
#include <vector>

#include "objc/platform/weak.h"

namespace canvas {

/// Objects that it does not keep alive. Of the main thread.
template <typename Object>
class WeakList {
 public:
  void add(Object object) { objects_.emplace_back(object); }
  void remove(Object object) {
    objects_.remove_if([=](const auto& each) { return each.load().get() == object; });
  }

  /// Those that there still are. The list may change while they are looked at.
  std::vector<platform::Strong<Object>> all() {
    objects_.remove_if([](const auto& each) { return !each.load(); });
    std::vector<platform::Strong<Object>> objects;
    for (const auto& each : objects_) objects.push_back(each.load());
    return objects;
  }

 private:
  std::list<platform::Weak<Object>> objects_;
};

}  // namespace canvas

#endif  // OBJC_CANVAS_WEAKLIST_H_
