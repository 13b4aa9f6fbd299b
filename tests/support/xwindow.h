#ifndef TESTS_SUPPORT_XWINDOW_H_
#define TESTS_SUPPORT_XWINDOW_H_

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <string>
#include <vector>

// These names are everywhere.
#undef Always
#undef Bool
#undef None
#undef Status
#undef Success

namespace wyltest {

/// A window of some application, with small black text on white. To be included after all other headers.
class XWindow {
 public:
  XWindow(const std::string& title, int width, int height)
      : display_(XOpenDisplay(nullptr)),
        window_(XCreateSimpleWindow(display_, DefaultRootWindow(display_), 0, 0, width, height, 0, 0, 0xffffff)) {
    XStoreName(display_, window_, title.c_str());
    const Atom state = XInternAtom(display_, "WM_STATE", 0);
    const long shown[] = {NormalState, 0};  // What a window manager says of it.
    XChangeProperty(display_, window_, state, state, 32, PropModeReplace, reinterpret_cast<const unsigned char*>(shown),
                    2);
    XSelectInput(display_, window_, ExposureMask);
    XMapWindow(display_, window_);
    XEvent event;
    XWindowEvent(display_, window_, ExposureMask, &event);
  }
  ~XWindow() {
    if (display_) XCloseDisplay(display_);
  }

  std::string number() const { return std::to_string(window_); }

  void write(const std::vector<std::string>& lines) {
    XClearWindow(display_, window_);
    for (size_t line = 0; line < lines.size(); ++line) {
      XDrawString(display_, window_, DefaultGC(display_, DefaultScreen(display_)), 8, 16 * (line + 1),
                  lines[line].data(), lines[line].size());
    }
    XSync(display_, 0);
  }

  void moveTo(int x, int y) {
    XMoveWindow(display_, window_, x, y);
    XSync(display_, 0);
  }

 private:
  Display* const display_;
  const Window window_;
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_XWINDOW_H_
