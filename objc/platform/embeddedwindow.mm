#import "objc/platform/embeddedwindow.h"

#import <AppKit/AppKit.h>

#include <map>

#import "objc/platform/mainloop.h"
#import "objc/platform/xwindow.h"

namespace platform {
namespace {

/// What X11 itself fills a window with that has grown, until AppKit has drawn.
void showWhileDrawing(NSColor* colour, Window window) {
  const auto level = [](CGFloat part) { return static_cast<unsigned short>(part * 0xffff); };
  NSColor* const parts = [colour colorUsingColorSpaceName:NSDeviceRGBColorSpace];
  XColor known{};
  known.red = level([parts redComponent]);
  known.green = level([parts greenComponent]);
  known.blue = level([parts blueComponent]);
  XWindowAttributes attributes;
  if (!XGetWindowAttributes(appKitDisplay(), window, &attributes)) return;
  if (XAllocColor(appKitDisplay(), attributes.colormap, &known)) {
    XSetWindowBackground(appKitDisplay(), window, known.pixel);
  }
}

}  // namespace

/// The windows that have a view inside. Their events come over a connection of its own: AppKit would take them for
/// those of its own windows.
class EmbeddedWindow::Parents {
 public:
  static Parents& instance() {
    static auto* const parents = new Parents;
    return *parents;
  }

  Display* display() const { return display_; }

  void add(EmbeddedWindow& child) {
    children_.emplace(child.parent_, &child);
    XSelectInput(display_, child.parent_, StructureNotifyMask);
    XFlush(display_);
  }

  void remove(const EmbeddedWindow& child) {
    std::erase_if(children_, [&](const auto& entry) { return entry.second == &child; });
  }

 private:
  Parents() {
    watchOnMainLoop(ConnectionNumber(display_), [this] { readEvents(); });
  }

  void readEvents() {
    while (XPending(display_) > 0) {
      XEvent event;
      XNextEvent(display_, &event);
      if (event.type != ConfigureNotify) continue;
      const XConfigureEvent& change = event.xconfigure;
      const auto [begin, end] = children_.equal_range(change.window);
      for (auto child = begin; child != end; ++child) child->second->resize(change.width, change.height);
    }
  }

  Display* const display_ = XOpenDisplay(nullptr);
  std::multimap<unsigned long, EmbeddedWindow*> children_;
};

std::unique_ptr<EmbeddedWindow> EmbeddedWindow::create(unsigned long parent, NSView* view, NSColor* background) {
  XWindowAttributes attributes;
  if (!XGetWindowAttributes(Parents::instance().display(), parent, &attributes)) return nullptr;
  std::unique_ptr<EmbeddedWindow> window(new EmbeddedWindow(parent, view, attributes.width, attributes.height));
  [window->window_.get() setBackgroundColor:background];
  showWhileDrawing(background, xWindowOf(window->window_.get()));
  return window;
}

EmbeddedWindow::EmbeddedWindow(unsigned long parent, NSView* view, int width, int height)
    : parent_(parent),
      // Outside of the screen, until it is where it belongs.
      window_(Strong<NSWindow*>::adopt([[NSWindow alloc] initWithContentRect:NSMakeRect(-width, -height, width, height)
                                                                   styleMask:NSBorderlessWindowMask
                                                                     backing:NSBackingStoreBuffered
                                                                       defer:NO])) {
  NSWindow* const window = window_.get();
  [window setReleasedWhenClosed:NO];
  [window setContentView:view];

  Display* const display = appKitDisplay();
  const Window own = xWindowOf(window);
  XSetWindowAttributes attributes{};
  attributes.override_redirect = True;
  XChangeWindowAttributes(display, own, CWOverrideRedirect, &attributes);
  [window orderFront:nil];
  XReparentWindow(display, own, parent, 0, 0);
  resize(width, height);
  XFlush(display);
  Parents::instance().add(*this);
}

EmbeddedWindow::~EmbeddedWindow() {
  @autoreleasepool {
    Parents::instance().remove(*this);
    [window_.get() setContentView:nil];  // OpenGL lets go of the window before it closes.
    [window_.get() close];
    window_ = {};
  }
  XSync(appKitDisplay(), False);  // The parent may be destroyed next, over another connection.
}

void EmbeddedWindow::resize(int width, int height) {
  // AppKit counts from the bottom of the screen, and believes that this is where the window is.
  const CGFloat bottom = NSHeight([[window_.get() screen] frame]) - height;
  [window_.get() setFrame:NSMakeRect(0, bottom, width, height) display:YES];
}

}  // namespace platform
