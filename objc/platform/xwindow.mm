#import <AppKit/AppKit.h>
#import <GNUstepGUI/GSDisplayServer.h>

#import "objc/platform/xwindow.h"

#include <GL/glx.h>
#include <X11/Xmd.h>
#include <X11/extensions/render.h>
// Uses the one above.
#include <GL/glxproto.h>

namespace platform {
namespace {

XErrorHandler appKitHandler;
int firstGlxError, firstRenderError;

/// What was to be made for a missing window is missing, too.
bool isOfMissingWindow(int code) {
  return code == BadWindow || code == BadDrawable || code == BadPixmap || code == firstGlxError + GLXBadWindow ||
         code == firstRenderError + BadPicture;
}

int handleError(Display* display, XErrorEvent* error) {
  @autoreleasepool {
    return isOfMissingWindow(error->error_code) ? 0 : appKitHandler(display, error);
  }
}

}  // namespace

Display* appKitDisplay() { return static_cast<Display*>([GSCurrentServer() serverDevice]); }

Window xWindowOf(NSWindow* window) {
  return reinterpret_cast<uintptr_t>([GSServerForWindow(window) windowDevice:[window windowNumber]]);
}

void ignoreMissingWindows() {
  int opcode, firstEvent;
  glXQueryExtension(appKitDisplay(), &firstGlxError, &firstEvent);
  XQueryExtension(appKitDisplay(), "RENDER", &opcode, &firstEvent, &firstRenderError);
  appKitHandler = XSetErrorHandler(&handleError);
}

}  // namespace platform
