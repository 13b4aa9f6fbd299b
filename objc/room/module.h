#ifndef OBJC_ROOM_MODULE_H_
#define OBJC_ROOM_MODULE_H_

#include <memory>

#include "objc/room/listening.h"
#include "wyl/objc/wylroom.h"

// What the classes of this folder know of each other. `WYLChat` is the module to copy.

@interface WYLRoom (Listeners)
/// The engine ends.
+ (void)destoryAll;
/// Takes it over: a process can be in a room as several users. Nil without a room.
- (instancetype)initWithNative:(qelv::wyl::IRoom*)native;
- (std::shared_ptr<wylimp::Listeners>)listeners;
@end

@interface WYLModule (Room)
/// Each module has its own, which calls the one below.
- (instancetype)initWithRoom:(WYLRoom*)room;
- (instancetype)initWithRoom:(WYLRoom*)room type:(int32_t)type;
/// The room is joined.
- (void)onAttach:(WYLUserManager*)usermanager;
/// The room was left. Nothing more comes from the listeners.
- (void)onDetach;
@end

@interface WYLUserManager (Room)
- (instancetype)initWithRoom:(WYLRoom*)room;
- (void)onJoinSuccess;
- (void)onDetach;
@end

#endif  // OBJC_ROOM_MODULE_H_
