#ifndef OBJC_PLATFORM_STRONG_H_
#define OBJC_PLATFORM_STRONG_H_

#import <Foundation/NSObject.h>

#include <utility>

namespace platform {

/// Keeps an object alive from C++: in members of C++ classes and in lambdas, which do not retain what they capture.
template <typename Object>
class Strong {
 public:
  Strong() = default;
  Strong(Object object) : object_([object retain]) {}  // NOLINT(google-explicit-constructor)
  Strong(const Strong& other) : Strong(other.object_) {}
  Strong(Strong&& other) noexcept : object_(std::exchange(other.object_, nil)) {}
  Strong& operator=(Strong other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~Strong() { [object_ release]; }

  /// For what the caller owns already: the result of `alloc`, `new` or `copy`.
  static Strong adopt(Object object) {
    Strong strong;
    strong.object_ = object;
    return strong;
  }

  Object get() const { return object_; }
  /// For a method to return.
  Object autoreleased() const { return [[object_ retain] autorelease]; }
  explicit operator bool() const { return object_ != nil; }

 private:
  Object object_ = nil;
};

}  // namespace platform

#endif  // OBJC_PLATFORM_STRONG_H_
