#ifndef OBJC_PLATFORM_GLWINDOW_H_
#define OBJC_PLATFORM_GLWINDOW_H_

#import <Foundation/NSGeometry.h>

@class NSWindow;

namespace platform {

/// Knows what becomes of a window that only OpenGL draws into. For one thread at a time.
class GlWindow {
 public:
  /// The window that was made last inside `parent`. OpenGL has one for each view, and does not tell which.
  explicit GlWindow(NSWindow* parent);
  ~GlWindow();
  GlWindow(const GlWindow&) = delete;
  GlWindow& operator=(const GlWindow&) = delete;

  /// Whether it has lost a part of its picture since the last call: it was covered, hidden or moved out of the screen.
  bool wasExposed();

  /// False from the moment when a window around it was destroyed, and all that was inside.
  bool exists();

  /// Cuts off the rest: views that scroll do that for what they draw themselves. Counted from the top.
  void showPart(NSRect part);

 private:
  const unsigned long window_;
  bool exists_;
};

}  // namespace platform

#endif  // OBJC_PLATFORM_GLWINDOW_H_
