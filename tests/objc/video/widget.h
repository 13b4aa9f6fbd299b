#ifndef TESTS_OBJC_VIDEO_WIDGET_H_
#define TESTS_OBJC_VIDEO_WIDGET_H_

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <glib.h>

#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <functional>

#include "tests/support/xserver.h"

// To be included after all other headers: X11 has names that are everybody's.

namespace wyltest {

/// Gives the process a display: one for all its tests, since AppKit connects once.
inline void needsDisplay() { static const XServer server; }

/// A red widget of some toolkit, on an X connection of its own.
class Widget {
 public:
  Widget(int x, int y, int width, int height)
      : window_(XCreateSimpleWindow(display_, DefaultRootWindow(display_), x, y, width, height, 0, 0, 0xff0000)) {
    XMapWindow(display_, window_);
    XSync(display_, False);
  }
  ~Widget() {
    XDestroyWindow(display_, window_);
    XCloseDisplay(display_);
  }
  Widget(const Widget&) = delete;
  Widget& operator=(const Widget&) = delete;

  void* handle() const { return reinterpret_cast<void*>(window_); }

  void resize(int width, int height) {
    XResizeWindow(display_, window_, width, height);
    XFlush(display_);
  }

  /// Whether the screen shows about that colour (0xRRGGBB) at a place of this widget.
  bool shows(uint32_t colour, int x, int y) const {
    const uint32_t shown = colourAt(x, y);
    for (const int channel : {0, 8, 16}) {
      if (std::abs(int(shown >> channel & 0xff) - int(colour >> channel & 0xff)) > 20) return false;
    }
    return true;
  }

  uint32_t colourAt(int x, int y) const {
    Window child;
    XTranslateCoordinates(display_, window_, DefaultRootWindow(display_), x, y, &x, &y, &child);
    XImage* const image = XGetImage(display_, DefaultRootWindow(display_), x, y, 1, 1, AllPlanes, ZPixmap);
    const uint32_t colour = XGetPixel(image, 0, 0) & 0xffffff;
    XDestroyImage(image);
    return colour;
  }

 private:
  static Display* connect() {
    needsDisplay();
    return XOpenDisplay(nullptr);
  }

  Display* const display_ = connect();
  const Window window_;
};

/// Runs the main thread's loop until something is so. False when that takes too long.
inline bool runLoopUntil(const std::function<bool()>& isSo) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
  const guint ticks = g_timeout_add(
      5, [](gpointer) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr);
  bool result = false;
  while (!(result = isSo()) && std::chrono::steady_clock::now() < end) g_main_context_iteration(nullptr, TRUE);
  g_source_remove(ticks);
  return result;
}

}  // namespace wyltest

#endif  // TESTS_OBJC_VIDEO_WIDGET_H_
