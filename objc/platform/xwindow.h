#ifndef OBJC_PLATFORM_XWINDOW_H_
#define OBJC_PLATFORM_XWINDOW_H_

#include <X11/Xlib.h>

@class NSWindow;

// To be included after all other headers: X11 has names that are everybody's.

namespace platform {

/// The connection of AppKit. Its events are AppKit's, too.
Display* appKitDisplay();

Window xWindowOf(NSWindow* window);

/// Part of `startMainLoop`. X reports errors to whoever asked for it last, which is AppKit, and AppKit writes them to
/// the log. From now on it does not hear of windows that do not exist: they can go at any moment, with the one that
/// they are in.
void ignoreMissingWindows();

}  // namespace platform

#endif  // OBJC_PLATFORM_XWINDOW_H_
