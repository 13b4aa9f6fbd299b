#ifndef OBJC_PLATFORM_XWINDOW_H_
#define OBJC_PLATFORM_XWINDOW_H_

#include <X11/Xlib.h>

@class NSWindow;

// To be included after all other headers: X11 has names that are everybody's.

namespace platform {

/// The connection of AppKit. Its events are AppKit's, too.
Display* appKitDisplay();

Window xWindowOf(NSWindow* window);

/// Nobody hears of windows that do not exist any more: they can go at any moment, with the one that they are in. X
/// reports errors to whoever asked for it last, for all connections of the process. That may be the media engine, which
/// ends the process when it is told of a connection that is not its own.
void ignoreMissingWindows(Display* display);

}  // namespace platform

#endif  // OBJC_PLATFORM_XWINDOW_H_
