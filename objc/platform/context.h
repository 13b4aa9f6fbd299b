#ifndef OBJC_PLATFORM_CONTEXT_H_
#define OBJC_PLATFORM_CONTEXT_H_

#include "objc/platform/mainloop.h"

@class NSOpenGLContext;

namespace platform {

/// Makes a context that of this thread while it lives. A context can be used by one thread at a time.
class CurrentContext {
 public:
  explicit CurrentContext(NSOpenGLContext* context);
  ~CurrentContext();
  CurrentContext(const CurrentContext&) = delete;
  CurrentContext& operator=(const CurrentContext&) = delete;

  /// Shows what was drawn.
  void flush() const;

 private:
  const ReadsConnection readsConnection_;
  NSOpenGLContext* const context_;
};

}  // namespace platform

#endif  // OBJC_PLATFORM_CONTEXT_H_
