#ifndef TESTS_OBJC_ROOM_WATCHER_H_
#define TESTS_OBJC_ROOM_WATCHER_H_

#include <atomic>

#import "wyl/objc/wylvideorenderer.h"

/// A renderer that knows how many pictures it was given, and what it shows.
@interface Watcher : NSObject <WYLVideoRenderer> {
 @public
  std::atomic<int> pictures;
  std::atomic<int> width, height;
 @private
  NSString* videoId_;
  BOOL isMirrored_;
}
/// Pictures come, from now on.
- (bool)sees;
@end

#endif  // TESTS_OBJC_ROOM_WATCHER_H_
