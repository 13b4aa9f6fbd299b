#ifndef OBJC_PLATFORM_POINTERTRAIL_H_
#define OBJC_PLATFORM_POINTERTRAIL_H_

#import <Foundation/NSDate.h>
#import <Foundation/NSGeometry.h>

#include <vector>

@class NSWindow;

namespace platform {

/// Where the pointer went between two events of a window, by their time stamps, in the coordinates of that window. Of
/// all moves that come while it is busy, AppKit tells the last one; the X server remembers the others for a while.
std::vector<NSPoint> pointerTrail(NSWindow* window, NSTimeInterval after, NSTimeInterval until);

}  // namespace platform

#endif  // OBJC_PLATFORM_POINTERTRAIL_H_
