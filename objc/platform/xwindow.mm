#import <AppKit/AppKit.h>
#import <GNUstepGUI/GSDisplayServer.h>

#import "objc/platform/xwindow.h"

#include <vector>

#include <GL/glx.h>
#include <X11/Xmd.h>
#include <X11/extensions/render.h>
// Uses the one above.
#include <GL/glxproto.h>
// Has macros that are everybody's, too.
#include <X11/Xlibint.h>

namespace platform {

Display* appKitDisplay() { return static_cast<Display*>([GSCurrentServer() serverDevice]); }

Window xWindowOf(NSWindow* window) {
  return reinterpret_cast<uintptr_t>([GSServerForWindow(window) windowDevice:[window windowNumber]]);
}

void ignoreMissingWindows(Display* display) {
  // What was to be made for a missing window is missing, too.
  std::vector<int> codes = {BadWindow, BadDrawable, BadPixmap};
  int opcode, firstEvent, firstError;
  if (glXQueryExtension(display, &firstError, &firstEvent)) codes.push_back(firstError + GLXBadWindow);
  if (XQueryExtension(display, "RENDER", &opcode, &firstEvent, &firstError)) codes.push_back(firstError + BadPicture);
  for (const int code : codes) {
    XESetWireToError(display, code, [](Display*, XErrorEvent*, xError*) -> Bool { return False; });
  }
}

}  // namespace platform
