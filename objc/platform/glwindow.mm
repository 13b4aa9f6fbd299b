#import "objc/platform/glwindow.h"

#import "objc/platform/xwindow.h"

#include <X11/extensions/shape.h>

namespace platform {
namespace {

/// A connection of its own: events of these windows do not wait behind those of the main thread. Never closed.
Display* connection() {
  static Display* const display = [] {
    Display* const opened = XOpenDisplay(nullptr);
    ignoreMissingWindows(opened);
    return opened;
  }();
  return display;
}

/// The topmost one.
Window newestInside(NSWindow* parent) {
  Window root, grandparent, *children = nullptr, newest = None;
  unsigned count = 0;
  XQueryTree(appKitDisplay(), xWindowOf(parent), &root, &grandparent, &children, &count);
  if (count > 0) newest = children[count - 1];
  if (children) XFree(children);
  return newest;
}

bool take(Window window, int eventType) {
  XEvent event;
  return XCheckTypedWindowEvent(connection(), window, eventType, &event) != False;
}

}  // namespace

GlWindow::GlWindow(NSWindow* parent) : window_(newestInside(parent)) {
  XSelectInput(connection(), window_, ExposureMask | StructureNotifyMask);
  XSetWindowBackgroundPixmap(connection(), window_, None);  // Or it is black from a change of size to the next picture.
  XWindowAttributes attributes;
  exists_ = XGetWindowAttributes(connection(), window_, &attributes) != 0;
}

GlWindow::~GlWindow() { (void)wasExposed(); }

bool GlWindow::wasExposed() {
  bool result = false;
  while (take(window_, Expose)) result = true;
  return result;
}

bool GlWindow::exists() {
  if (!exists_) return false;
  XSync(connection(), False);  // What has happened until now is known after that.
  exists_ = !take(window_, DestroyNotify);
  return exists_;
}

void GlWindow::showPart(NSRect part) {
  XRectangle rectangle = {static_cast<short>(NSMinX(part)), static_cast<short>(NSMinY(part)),
                          static_cast<unsigned short>(NSWidth(part)), static_cast<unsigned short>(NSHeight(part))};
  XShapeCombineRectangles(connection(), window_, ShapeBounding, 0, 0, &rectangle, 1, ShapeSet, Unsorted);
  XFlush(connection());
}

}  // namespace platform
