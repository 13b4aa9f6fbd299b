#include "objc/platform/weak.h"

#import <Foundation/Foundation.h>
#import <objc/runtime.h>

#include <array>
#include <atomic>
#include <mutex>
#include <unordered_map>
#include <unordered_set>

#include "objc/platform/dispatch.h"

namespace platform {
namespace {

/// All weak references of the process. Takes the place of NSObject's `release`, which must cost nothing for objects
/// that nobody refers to: a small table of counters tells them without the lock.
class References {
 public:
  /// Never destroyed: objects are released until the end of the process.
  static References& instance() {
    static auto* const references = new References;
    return *references;
  }

  void set(id* reference, id object) {
    const std::lock_guard lock(lock_);
    if (*reference == object) return;
    remove(reference);
    if (!object) return;
    ++counter(object);
    references_[object].insert(reference);
    *reference = object;
  }

  id retain(const id* reference) {
    const std::lock_guard lock(lock_);
    return [*reference retain];
  }

  /// Classes may have a `release` of their own.
  static bool isReleasedHere(id object) {
    return [object methodForSelector:@selector(release)] == reinterpret_cast<IMP>(&releaseObject);
  }

  /// True for the last release, after which nobody can load the object any more.
  bool release(id object) {
    if (counter(object) == 0) {
      if (!NSDecrementExtraRefCountWasZero(object)) return false;
      if (counter(object) == 0) return true;
      // Referred to since we looked, and maybe loaded. Then the count is not zero now, and the object stays.
    }
    const std::lock_guard lock(lock_);
    if (!NSDecrementExtraRefCountWasZero(object)) return false;
    if (const auto found = references_.find(object); found != references_.end()) {
      counter(object) -= found->second.size();
      for (id* const reference : found->second) *reference = nil;
      references_.erase(found);
    }
    return true;
  }

 private:
  References() {
    const Method method = class_getInstanceMethod([NSObject class], @selector(release));
    method_setImplementation(method, reinterpret_cast<IMP>(&releaseObject));
  }

  static void releaseObject(id self, SEL /*selector*/) {
    if (instance().release(self)) [self dealloc];
  }

  void remove(id* reference) {
    if (!*reference) return;
    const auto found = references_.find(*reference);
    found->second.erase(reference);
    if (found->second.empty()) references_.erase(found);
    --counter(*reference);
    *reference = nil;
  }

  std::atomic<uint32_t>& counter(id object) {
    return counters_[reinterpret_cast<uintptr_t>(object) / 16 % counters_.size()];
  }

  std::array<std::atomic<uint32_t>, 4096> counters_{};
  std::mutex lock_;
  std::unordered_map<id, std::unordered_set<id*>> references_;
};

}  // namespace

void WeakReference::store(id object) { References::instance().set(&object_, object); }

void WeakReference::letGo(id object) {
  if (!object) return;
  if ([NSThread isMainThread] || !References::isReleasedHere(object)) return [object release];
  if (References::instance().release(object)) {
    dispatch_async(dispatch_get_main_queue(), [object] { [object dealloc]; });
  }
}

id WeakReference::loadRetained() const { return References::instance().retain(&object_); }

}  // namespace platform
