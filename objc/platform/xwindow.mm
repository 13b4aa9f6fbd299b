#import <AppKit/AppKit.h>
#import <GNUstepGUI/GSDisplayServer.h>

#import "objc/platform/xwindow.h"

#include <GL/glx.h>
#include <X11/Xmd.h>
// Uses the one above.
#include <GL/glxproto.h>

namespace platform {
namespace {

XErrorHandler appKitHandler;
int firstGlxError;

int handleError(Display* display, XErrorEvent* error) {
  const int code = error->error_code;
  const bool isMissing = code == BadWindow || code == BadDrawable || code == firstGlxError + GLXBadWindow;
  return isMissing ? 0 : appKitHandler(display, error);
}

}  // namespace

Display* appKitDisplay() { return static_cast<Display*>([GSCurrentServer() serverDevice]); }

Window xWindowOf(NSWindow* window) {
  return reinterpret_cast<uintptr_t>([GSServerForWindow(window) windowDevice:[window windowNumber]]);
}

void ignoreMissingWindows() {
  int firstEvent;
  glXQueryExtension(appKitDisplay(), &firstGlxError, &firstEvent);
  appKitHandler = XSetErrorHandler(&handleError);
}

}  // namespace platform
