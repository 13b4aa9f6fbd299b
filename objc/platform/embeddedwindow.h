#ifndef OBJC_PLATFORM_EMBEDDEDWINDOW_H_
#define OBJC_PLATFORM_EMBEDDEDWINDOW_H_

#include <memory>

#include "objc/platform/strong.h"

@class NSColor;
@class NSView;
@class NSWindow;

namespace platform {

/// Puts a view into an X window of another toolkit, and keeps it as large as that. For the main thread.
class EmbeddedWindow {
 public:
  /// Null when there is no such window. `background` is what the view leaves free.
  static std::unique_ptr<EmbeddedWindow> create(unsigned long parent, NSView* view, NSColor* background);
  EmbeddedWindow(const EmbeddedWindow&) = delete;
  EmbeddedWindow& operator=(const EmbeddedWindow&) = delete;
  ~EmbeddedWindow();

 private:
  class Parents;

  EmbeddedWindow(unsigned long parent, NSView* view, int width, int height);
  void resize(int width, int height);

  const unsigned long parent_;
  Strong<NSWindow*> window_;
};

}  // namespace platform

#endif  // OBJC_PLATFORM_EMBEDDEDWINDOW_H_
