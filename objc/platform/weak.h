#ifndef OBJC_PLATFORM_WEAK_H_
#define OBJC_PLATFORM_WEAK_H_

#include "objc/platform/strong.h"

namespace platform {

/// The untyped half of `Weak`. May be stored and loaded on any thread.
class WeakReference {
 public:
  WeakReference() = default;
  WeakReference(const WeakReference&) = delete;
  WeakReference& operator=(const WeakReference&) = delete;
  ~WeakReference() { store(nil); }

  void store(id object);
  /// The object, retained for the caller; nil when its last owner has let go of it.
  id loadRetained() const;

 private:
  id object_ = nil;  // Of a table that its lock guards.
};

/// Refers to an object without keeping it alive, and is nil from the moment when the object begins to go. This runtime
/// has no weak variables; an instance variable of this class behind a `weak` property does the same:
///
///   - (id<Delegate>)delegate { return [[delegate_.load().get() retain] autorelease]; }
///   - (void)setDelegate:(id<Delegate>)delegate { delegate_ = delegate; }
template <typename Object>
class Weak {
 public:
  Weak() = default;
  explicit Weak(Object object) { reference_.store(object); }
  Weak& operator=(Object object) {
    reference_.store(object);
    return *this;
  }

  Strong<Object> load() const { return Strong<Object>::adopt(static_cast<Object>(reference_.loadRetained())); }

 private:
  WeakReference reference_;
};

}  // namespace platform

#endif  // OBJC_PLATFORM_WEAK_H_
