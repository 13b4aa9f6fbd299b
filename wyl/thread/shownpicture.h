#ifndef WYL_THREAD_SHOWNPICTURE_H_
#define WYL_THREAD_SHOWNPICTURE_H_

#include <atomic>
#include <utility>

namespace rtcimp {

/// While this thread shows a picture to the application. "SDKThread" may be waiting for the end of that, so a call of
/// the application from there must not wait for "SDKThread".
class ShownPicture {
 public:
  ShownPicture() : isInner_(std::exchange(isHere_, true)) { ++count_; }
  ~ShownPicture() {
    isHere_ = isInner_;
    --count_;
  }
  ShownPicture(const ShownPicture&) = delete;
  ShownPicture& operator=(const ShownPicture&) = delete;

  static bool isHere() { return isHere_; }
  static bool isAnywhere() { return count_ > 0; }

 private:
  static inline thread_local bool isHere_ = false;
  static inline std::atomic<int> count_{0};
  const bool isInner_;
};

}  // namespace rtcimp

#endif  // WYL_THREAD_SHOWNPICTURE_H_
