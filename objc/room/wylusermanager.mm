#import "wyl/objc/wylusermanager.h"

#include <vector>

#include "objc/room/calls.h"
#import "objc/room/module.h"
#include "objc/values/copier.h"

using platform::Strong;
using qelv::wyl::IMUserManager;
using qelv::wyl::User;
using qelv::wyl::UserStatus;
using values::toCpp;
using values::toObjC;

namespace wylimp {

class WYLUserManagerObserver final : public platform::Observer<WYLUserManager*, id<WYLUserManagerDelegate>>,
                                     public IMUserManager::IListener {
 public:
  using Observer::Observer;

  void onUserJoinNotify(const User& user) override {
    tell(@selector(onUserJoinNotify:), [=](auto delegate) { [delegate onUserJoinNotify:toObjC<WYLUser>(user)]; });
  }
  void onUserLeaveNotify(const User& user) override {
    tell(@selector(onUserLeaveNotify:), [=](auto delegate) { [delegate onUserLeaveNotify:toObjC<WYLUser>(user)]; });
  }
  void onUserLeaveNotify(int32_t reason, const User& user) override {
    tell(@selector(onUserLeaveNotify:leaveUser:),
         [=](auto delegate) { [delegate onUserLeaveNotify:reason leaveUser:toObjC<WYLUser>(user)]; });
  }
  void onUserUpdateNotify(const User& user) override {
    tell(@selector(onUserUpdateNotify:), [=](auto delegate) { [delegate onUserUpdateNotify:toObjC<WYLUser>(user)]; });
  }
  void onUserStatusNotify(const UserStatus& status, const std::string& fromUserId) override {
    tell(@selector(onUserStatusNotify:fromUser:), [=](auto delegate) {
      [delegate onUserStatusNotify:toObjC<WYLUserStatus>(status) fromUser:toObjC(fromUserId)];
    });
  }
  void onUserDataNotify(const std::string& userData, const std::string& fromUserId) override {
    tell(@selector(onUserDataNotify:fromUser:),
         [=](auto delegate) { [delegate onUserDataNotify:toObjC(userData) fromUser:toObjC(fromUserId)]; });
  }
};

}  // namespace wylimp

struct WYLUserManagerParts : wylimp::Listening<IMUserManager, wylimp::WYLUserManagerObserver> {
  using Listening::Listening;

  Strong<WYLUser*> selfUser;  // Nil unless the room is joined.
};

@implementation WYLUserManager

+ (WYLUserManager*)getUserManager:(WYLRoom*)room {
  return room.userManager;
}

- (instancetype)init {
  return [self initWithRoom:nil];
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super init];
  if (!room) {
    [self release];
    return nil;
  }
  parts_ = new WYLUserManagerParts([room listeners], room.nativeUserManager, self);
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (void)onJoinSuccess {
  parts_->selfUser = toObjC<WYLUser>(parts_->native()->getSelfUser());
}

- (void)onDetach {
  parts_->selfUser = nil;
}

- (IMUserManager*)native {
  return parts_->selfUser ? parts_->native() : nullptr;
}

- (id<WYLUserManagerDelegate>)delegate {
  return parts_->observer.delegate();
}
- (void)setDelegate:(id<WYLUserManagerDelegate>)delegate {
  parts_->observer.setDelegate(delegate);
}

- (NSMutableArray*)participants {
  if (!self.native) return nil;
  std::vector<User> others;
  uint32_t count = self.native->getParticipantsCount();
  self.native->getParticipants(0, count, others);
  NSMutableArray* const participants = toObjC<WYLUser>(others);
  [participants addObject:self.selfUser];
  return participants;
}

- (NSUInteger)getParticipantsCount {
  return self.native ? self.native->getParticipantsCount() + 1 : 0;
}

- (WYLUser*)getUser:(NSString*)userId {
  if ([userId isEqual:parts_->selfUser.get().userId]) return self.selfUser;
  WYLUser* const user = [self getUserWithUid:userId];
  return [user isValid] ? user : nil;
}

- (BOOL)hasUser:(NSString*)userId {
  return [self getUser:userId] != nil;
}

- (WYLUser*)getUserWithUid:(NSString*)userId {
  return self.native && userId ? toObjC<WYLUser>(self.native->getUser(toCpp(userId))) : nil;
}

- (WYLUser*)host {
  return self.native ? [self getUser:toObjC(self.native->getHost().userId)] : nil;
}

/// Always the same object, as it is now.
- (WYLUser*)selfUser {
  if (!self.native) return nil;
  WYLUser* const now = toObjC<WYLUser>(self.native->getSelfUser());
  WYLUser* const user = parts_->selfUser.autoreleased();
  user.status = now.status;
  user.userAgent = now.userAgent;
  user.nodeId = now.nodeId;
  user.userName = now.userName;
  user.userData = now.userData;
  return user;
}

- (WYLUser*)getSelfUser {
  return self.selfUser;
}
- (NSString*)getSelfUserId {
  return self.selfUser.userId;
}
- (NSString*)getSelfUserName {
  return self.selfUser.userName;
}
- (NSString*)getSelfUserData {
  return self.selfUser.userData;
}

- (NSInteger)updateUser:(WYLUser*)user {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!user) return -1;
  if (![self hasUser:user.userId]) return WYL_Error_Invalid_Arg;
  return self.native->updateUser([user toCpp]);
}

- (NSInteger)updateUserName:(NSString*)userName forUser:(NSString*)userId {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!userName || !userId) return -1;
  return self.native->updateUserName(toCpp(userId), toCpp(userName));
}

- (NSInteger)updateSelfUserData:(NSString*)userData {
  return wylimp::call(self.native, &IMUserManager::updateSelfUserData, userData);
}

- (NSInteger)updateSelfUserStatus:(WYLUserStatus*)status {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!status) return -1;
  return self.native->updateSelfUserStatus([status toCpp]);
}

@end
