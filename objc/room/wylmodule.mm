#include "objc/platform/weak.h"
#import "objc/room/module.h"
#include "objc/values/text.h"
#include "wyl/imchat.h"

using platform::Weak;
using qelv::wyl::IModule;
using values::toCpp;
using values::toObjC;

struct WYLModuleParts {
  int32_t type;
  Weak<WYLRoom*> room;
  Weak<WYLUserManager*> usermanager;  // Unless the room is joined: nil.
};

@implementation WYLModule

- (instancetype)init {
  return [self initWithRoom:nil type:0];
}

- (instancetype)initWithRoom:(WYLRoom*)room type:(int32_t)type {
  self = [super init];
  if (!room) {
    NSLog(@"room or native is nil arguments not allowed");
    [self release];
    return nil;
  }
  parts_ = new WYLModuleParts{.type = type};
  parts_->room = room;
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (int32_t)type {
  return parts_->type;
}
- (WYLRoom*)room {
  return parts_->room.load().autoreleased();
}
- (WYLUserManager*)usermanager {
  return parts_->usermanager.load().autoreleased();
}

- (void)onAttach:(WYLUserManager*)usermanager {
  parts_->usermanager = usermanager;
}
- (void)onDetach {
  parts_->usermanager = nil;
}

/// Any module knows whose a device is. Null unless the room is joined.
- (IModule*)owners {
  return self.usermanager ? self.room.nativeChat : nullptr;
}

- (BOOL)isSelfUser:(NSString*)userId {
  IModule* const owners = [self owners];
  return owners && userId && owners->isSelfUser(toCpp(userId));
}
- (BOOL)isSelfDevice:(NSString*)deviceId {
  IModule* const owners = [self owners];
  return owners && deviceId && owners->isSelfDevice(toCpp(deviceId));
}
- (NSString*)getOwnerId:(NSString*)deviceId {
  IModule* const owners = [self owners];
  return owners && deviceId ? toObjC(owners->getOwnerId(toCpp(deviceId))) : nil;
}
- (NSString*)getOwnerName:(NSString*)deviceId {
  IModule* const owners = [self owners];
  return owners && deviceId ? toObjC(owners->getOwnerName(toCpp(deviceId))) : nil;
}

@end
