#import "wyl/objc/wyluser.h"

#include "objc/values/copier.h"

using qelv::wyl::User;
using qelv::wyl::UserStatus;

NSString* const OC_WYL_userId_allUser = @"userId2allUser";

@implementation WYLUserStatus

@synthesize status = status_;

- (instancetype)initWithNative:(const UserStatus*)status {
  self = [super init];
  if (self) status_ = status->status;
  return self;
}

- (UserStatus)toCpp {
  return {.status = static_cast<uint32_t>(status_)};
}

- (BOOL)hasMicrophone {
  return [self toCpp].hasMicrophone();
}
- (BOOL)isMicrophoneOn {
  return [self toCpp].isMicrophoneOn();
}
- (BOOL)hasCamera {
  return [self toCpp].hasCamera();
}
- (BOOL)isCameraOn {
  return [self toCpp].isCameraOn();
}
- (BOOL)isScreenOn {
  return [self toCpp].isScreenOn();
}

- (void)setFlag:(uint64_t)flag {
  status_ |= flag;
}
- (void)clearFlag:(uint64_t)flag {
  status_ &= ~flag;
}

- (BOOL)isEqual:(id)other {
  return [other isKindOfClass:[WYLUserStatus class]] && status_ == [(WYLUserStatus*)other status];
}
- (NSUInteger)hash {
  return status_;
}

@end

@implementation WYLUser

@synthesize userId = userId_, status = status_, userName = userName_, userData = userData_, userAgent = userAgent_,
            nodeId = nodeId_;

- (void)copy:(values::Copier)copy record:(User&)record {
  copy(userId_, record.userId);
  copy(status_, record.status);
  copy(userName_, record.userName);
  copy(userData_, record.userData);
  copy(userAgent_, record.userAgent);
  copy(nodeId_, record.nodeId);
}

- (instancetype)initWithUserId:(NSString*)userId userName:(NSString*)userName userData:(NSString*)userData {
  self = [super init];
  if (!userId) {
    NSLog(@"userID nil arguments not allowed");
    [self release];
    return nil;
  }
  userId_ = [userId copy];
  userName_ = [userName copy];
  userData_ = [userData copy];
  return self;
}

- (instancetype)initWithNative:(const User*)user {
  self = [super init];
  User record = *user;
  if (self) [self copy:values::Copier::toObject record:record];
  return self;
}

- (User)toCpp {
  User record;
  [self copy:values::Copier::toRecord record:record];
  return record;
}

- (void)dealloc {
  for (const id part : {(id)userId_, (id)status_, (id)userName_, (id)userData_, (id)userAgent_}) [part release];
  [super dealloc];
}

- (BOOL)isValid {
  return [userId_ length] > 0;
}

- (NSInteger)compareStatusVAS:(WYLUser*)other {
  if ([status_ isCameraOn]) return -1;
  if ([other.status isCameraOn]) return 1;
  if ([status_ isMicrophoneOn]) return -1;
  return [other.status isMicrophoneOn] ? 1 : 0;
}

- (BOOL)isEqual:(id)other {
  return other == self || ([other isKindOfClass:[WYLUser class]] && [userId_ isEqual:[(WYLUser*)other userId]]);
}
- (NSUInteger)hash {
  return [userId_ hash];
}

@end
