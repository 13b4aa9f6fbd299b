#ifndef TESTS_OBJC_ROOM_GUEST_H_
#define TESTS_OBJC_ROOM_GUEST_H_

#import <Foundation/Foundation.h>

#include <functional>
#include <string>
#include <vector>

#import "wyl/objc/wylaudio.h"
#import "wyl/objc/wylchat.h"
#import "wyl/objc/wylengine.h"
#import "wyl/objc/wylroom.h"
#import "wyl/objc/wylscreen.h"
#import "wyl/objc/wylvideo.h"

/// A delegate for everything, who writes down what he is told, as "onUserJoinNotify: bob".
@interface Guest : NSObject <WYLEngineDelegate,
                             WYLRoomDelegate,
                             WYLUserManagerDelegate,
                             WYLChatDelegate,
                             WYLAudioDelegate,
                             WYLVideoDelegate,
                             WYLScreenDelegate> {
 @private
  struct GuestParts* parts_;
}
/// Called after everything that he is told, with the line.
- (void)setWhenCalled:(std::function<void(const std::string&)>)whenCalled;
- (const std::vector<std::string>&)heard;
/// Runs the loop until he has heard this, once for each call. False when it does not come.
- (bool)hears:(const std::string&)line;
@end

namespace wyltest {

/// Runs the main thread's loop until something is so. False when that takes too long.
bool runLoopUntil(const std::function<bool()>& isSo);

/// Has everything told that waits for the main thread now.
void emptyMainQueue();

}  // namespace wyltest

#endif  // TESTS_OBJC_ROOM_GUEST_H_
