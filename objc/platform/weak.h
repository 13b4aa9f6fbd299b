#ifndef OBJC_PLATFORM_WEAK_H_
#define OBJC_PLATFORM_WEAK_H_

#include <utility>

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
  /// Releases it. When that is the last time, it is freed on the main thread.
  static void letGo(id object);

 private:
  id object_ = nil;  // Of a table that its lock guards.
};

/// Keeps an object alive that somebody else may let go of meanwhile. Delegates and views belong to the main thread,
/// which frees them in any case: their `dealloc` may call the kit, and that would wait for the thread that had just
/// called them.
template <typename Object>
class Loaded {
 public:
  explicit Loaded(Object retained) : object_(retained) {}
  Loaded(Loaded&& other) noexcept : object_(std::exchange(other.object_, nil)) {}
  Loaded& operator=(Loaded&&) = delete;
  ~Loaded() { WeakReference::letGo(object_); }

  Object get() const { return object_; }
  /// For a method to return.
  Object autoreleased() const { return [[object_ retain] autorelease]; }
  explicit operator bool() const { return object_ != nil; }
  operator Strong<Object>() const { return object_; }  // NOLINT(google-explicit-constructor): to keep it.

 private:
  Object object_;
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

  Loaded<Object> load() const { return Loaded<Object>(static_cast<Object>(reference_.loadRetained())); }

 private:
  WeakReference reference_;
};

}  // namespace platform

#endif  // OBJC_PLATFORM_WEAK_H_
