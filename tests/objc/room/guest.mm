#import "tests/objc/room/guest.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "objc/platform/dispatch.h"
#include "objc/values/text.h"
#include "tests/support/patience.h"

using values::toCpp;

struct GuestParts {
  std::vector<std::string> heard, awaited;
  std::function<void(const std::string&)> whenCalled = [](const std::string&) {};
};

@implementation Guest

- (instancetype)init {
  self = [super init];
  if (self) parts_ = new GuestParts;
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (void)setWhenCalled:(std::function<void(const std::string&)>)whenCalled {
  parts_->whenCalled = std::move(whenCalled);
}

- (const std::vector<std::string>&)heard {
  return parts_->heard;
}

- (bool)hears:(const std::string&)line {
  parts_->awaited.push_back(line);
  const auto times = [&](const std::vector<std::string>& lines) {
    return std::count(lines.begin(), lines.end(), line);
  };
  return wyltest::runLoopUntil([&] { return times(parts_->heard) >= times(parts_->awaited); });
}

- (void)add:(SEL)selector, ... {
  EXPECT_TRUE([NSThread isMainThread]);
  std::string line = toCpp(NSStringFromSelector(selector));
  va_list words;
  va_start(words, selector);
  while (NSString* const word = va_arg(words, NSString*)) line += " " + toCpp(word);
  va_end(words);
  parts_->heard.push_back(line);
  const auto whenCalled = parts_->whenCalled;  // May release this object.
  whenCalled(line);
}

- (void)onInitResult:(NSInteger)result {
  [self add:_cmd, [@(result) stringValue], nil];
}
- (void)onGetRoomResult:(NSInteger)result roomInfo:(WYLRoomInfo*)roomInfo {
  [self add:_cmd, [@(result) stringValue], roomInfo.roomName, nil];
}
- (void)onScheduleRoomResult:(NSInteger)result roomId:(NSString*)roomId {
  [self add:_cmd, [@(result) stringValue], nil];
}
- (void)onCancelRoomResult:(NSInteger)result roomId:(NSString*)roomId {
  [self add:_cmd, [@(result) stringValue], roomId, nil];
}
- (void)onGetUsersCountResult:(NSInteger)result usersCount:(uint32_t)usersCount roomId:(NSString*)roomId {
  [self add:_cmd, [@(result) stringValue], [@(usersCount) stringValue], roomId, nil];
}
- (void)onCallOutgoingDeviceResult:(NSInteger)result userId:(NSString*)userId {
  [self add:_cmd, [@(result) stringValue], userId, nil];
}
- (void)onStartMixrecord:(NSInteger)result callId:(uint32_t)callId {
  [self add:_cmd, [@(result) stringValue], [@(callId) stringValue], nil];
}
- (void)onStopMixrecord:(NSInteger)result callId:(uint32_t)callId {
  [self add:_cmd, [@(result) stringValue], [@(callId) stringValue], nil];
}

- (void)onJoinResult:(NSInteger)result {
  [self add:_cmd, [@(result) stringValue], nil];
}
- (void)onLeaveIndication:(NSInteger)reason fromUser:(NSString*)userId {
  [self add:_cmd, [@(reason) stringValue], userId, nil];
}
- (void)onPublicData:(NSData*)data fromUser:(NSString*)userId {
  [self add:_cmd, [data description], userId, nil];
}
- (void)onPrivateData:(NSData*)data fromUser:(NSString*)userId {
  [self add:_cmd, [data description], userId, nil];
}
- (void)onAppDataNotify:(NSString*)key value:(NSString*)value {
  [self add:_cmd, key, value, nil];
}
- (void)onRoomStatusNotify:(int)status {
  [self add:_cmd, [@(status) stringValue], nil];
}
- (void)onConnectionStatus:(int)status {
  [self add:_cmd, [@(status) stringValue], nil];
}
- (void)onOutgoingInviteStatusNotify:(int)type
                              roomId:(NSString*)roomId
                                addr:(NSString*)address
                              status:(int)status
                                 msg:(NSString*)message {
  [self add:_cmd, [@(type) stringValue], roomId, address, [@(status) stringValue], message, nil];
}
- (void)onStreamKeepAliveTimeoutNotify:(NSString*)userId
                              userName:(NSString*)userName
                             mediaType:(NSInteger)mediaType
                              deviceId:(NSString*)deviceId
                                  ssrc:(NSInteger)ssrc {
  [self add:_cmd, userId, userName, [@(mediaType) stringValue], deviceId, [@(ssrc) stringValue], nil];
}

- (void)onUserJoinNotify:(WYLUser*)user {
  [self add:_cmd, user.userId, nil];
}
- (void)onUserLeaveNotify:(WYLUser*)user {
  [self add:_cmd, user.userId, nil];
}
- (void)onUserLeaveNotify:(NSInteger)reason leaveUser:(WYLUser*)user {
  [self add:_cmd, [@(reason) stringValue], user.userId, nil];
}
- (void)onUserUpdateNotify:(WYLUser*)user {
  [self add:_cmd, user.userId, user.userName, nil];
}
- (void)onUserStatusNotify:(WYLUserStatus*)status fromUser:(NSString*)userId {
  [self add:_cmd, [NSString stringWithFormat:@"%lx", status.status], userId, nil];
}
- (void)onUserDataNotify:(NSString*)userData fromUser:(NSString*)userId {
  [self add:_cmd, userData, userId, nil];
}

- (void)onPublicMessage:(WYLMessage*)message {
  [self add:_cmd, message.message, message.fromId, nil];
}
- (void)onPrivateMessage:(WYLMessage*)message {
  [self add:_cmd, message.message, message.fromId, nil];
}

- (void)onMicrophoneStatusNotify:(uint32_t)status fromUser:(NSString*)userId {
  [self add:_cmd, [@(status) stringValue], userId, nil];
}
- (void)onAudioLevelMonitorNotify:(WYLAudioInfo*)levels {
  [self add:_cmd, [[levels.activeStreams allKeys] componentsJoinedByString:@" "], nil];
}
- (void)onOpenMicrophoneResult:(NSInteger)result {
  [self add:_cmd, [@(result) stringValue], nil];
}
- (void)onCloseMicrophoneResult:(NSInteger)result {
  [self add:_cmd, [@(result) stringValue], nil];
}
- (void)onMediaPlayNotify:(NSString*)roomId playId:(NSString*)playId userId:(NSString*)userId status:(uint32_t)status {
  [self add:_cmd, roomId, playId, userId, [@(status) stringValue], nil];
}
- (void)onMediaPlayNotify:(uint32_t)milliseconds {
  [self add:_cmd, nil];
}

- (void)onCameraStatusNotify:(int)status deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(status) stringValue], deviceId, nil];
}
- (void)onCameraDataNotify:(NSInteger)level description:(NSString*)description deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(level) stringValue], description, deviceId, nil];
}
- (void)onPublishCameraNotify:(WYLCamera*)camera {
  [self add:_cmd, camera.id, nil];
}
- (void)onUnpublishCameraNotify:(WYLCamera*)camera {
  [self add:_cmd, camera.id, nil];
}
- (void)onSubscribeResult:(NSInteger)result deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(result) stringValue], deviceId, nil];
}
- (void)onUnsubscribeResult:(NSInteger)result deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(result) stringValue], deviceId, nil];
}
- (void)onPublishLocalResult:(NSInteger)result deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(result) stringValue], deviceId, nil];
}
- (void)onUnpublishLocalResult:(NSInteger)result deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(result) stringValue], deviceId, nil];
}

- (void)onScreenStatusNotify:(int)status deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(status) stringValue], deviceId, nil];
}
- (void)onScreenDataNotify:(NSInteger)level description:(NSString*)description deviceId:(NSString*)deviceId {
  [self add:_cmd, [@(level) stringValue], description, deviceId, nil];
}
- (void)onPublishScreenNotify:(WYLVideoDevice*)screen {
  [self add:_cmd, screen.id, nil];
}
- (void)onUnpublishScreenNotify:(WYLVideoDevice*)screen {
  [self add:_cmd, screen.id, nil];
}

@end

namespace wyltest {

bool runLoopUntil(const std::function<bool()>& isSo) {
  NSDate* const end = [[NSDate alloc] initWithTimeIntervalSinceNow:kPatience.seconds()];
  bool result;
  while (!(result = isSo()) && [end timeIntervalSinceNow] > 0) {
    @autoreleasepool {
      [[NSRunLoop currentRunLoop] runMode:NSDefaultRunLoopMode beforeDate:[NSDate dateWithTimeIntervalSinceNow:0.01]];
    }
  }
  [end release];
  return result;
}

void emptyMainQueue() {
  bool isEmpty = false;
  dispatch_async(dispatch_get_main_queue(), [&] { isEmpty = true; });
  runLoopUntil([&] { return isEmpty; });
}

}  // namespace wyltest
