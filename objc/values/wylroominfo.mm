#import "wyl/objc/wylroominfo.h"

#include "objc/values/copier.h"

using qelv::wyl::ConnectionStatus;
using qelv::wyl::RoomInfo;
using qelv::wyl::RoomStatus;

static_assert(WYLRoomClosed == int(RoomStatus::closed));
static_assert(WYLConnectionDataConnected == int(ConnectionStatus::dataconnected));

namespace {

constexpr uint32_t kMcu = 1u << 31;

}  // namespace

@implementation WYLRoomInfo

@synthesize roomId = roomId_, roomName = roomName_, appRoomId = appRoomId_, roomTopic = roomTopic_, ownerId = ownerId_,
            hostId = hostId_, hostPassword = hostPassword_, confPassword = confPassword_, startTime = startTime_,
            duration = duration_, bandwidth = bandwidth_, maxAttendee = maxAttendee_, maxAudio = maxAudio_,
            maxVideo = maxVideo_, roomMode = roomMode_, enable_voice_activated = enable_voice_activated_;

- (void)copy:(values::Copier)copy record:(RoomInfo&)record {
  copy(roomId_, record.roomId);
  copy(roomName_, record.roomName);
  copy(appRoomId_, record.appRoomId);
  copy(roomTopic_, record.roomTopic);
  copy(ownerId_, record.ownerId);
  copy(hostId_, record.hostId);
  copy(hostPassword_, record.hostPassword);
  copy(confPassword_, record.confPassword);
  copy(startTime_, record.startTime);
  copy(duration_, record.duration);
  copy(bandwidth_, record.bandwidth);
  copy(maxAttendee_, record.maxAttendee);
  copy(maxAudio_, record.maxAudio);
  copy(maxVideo_, record.maxVideo);
  copy(roomMode_, record.roomMode);
  copy(enable_voice_activated_, record.enable_voice_activated);
}

- (instancetype)initWithRoomId:(NSString*)roomId
                      roomName:(NSString*)roomName
                     appRoomId:(NSString*)appRoomId
                       ownerId:(NSString*)ownerId
                   maxAttendee:(uint64_t)maxAttendee
                      maxAudio:(uint64_t)maxAudio
                      maxVideo:(uint64_t)maxVideo
                      roomMode:(uint64_t)roomMode
                voiceActivated:(BOOL)voiceActivated {
  self = [super init];
  if (!self) return nil;
  roomId_ = [roomId copy];
  roomName_ = [roomName copy];
  appRoomId_ = [appRoomId copy];
  ownerId_ = [ownerId copy];
  maxAttendee_ = maxAttendee;
  maxAudio_ = maxAudio;
  maxVideo_ = maxVideo;
  roomMode_ = roomMode;
  enable_voice_activated_ = voiceActivated;
  return self;
}

- (instancetype)initWithMcuAppRoomId:(NSString*)appRoomId
                            roomName:(NSString*)roomName
                        hostPassword:(NSString*)hostPassword
                         maxAttendee:(uint64_t)maxAttendee
                            maxAudio:(uint64_t)maxAudio
                            maxVideo:(uint64_t)maxVideo
                      voiceActivated:(BOOL)voiceActivated {
  self = [self initWithRoomId:nil
                     roomName:roomName
                    appRoomId:appRoomId
                      ownerId:nil
                  maxAttendee:maxAttendee
                     maxAudio:maxAudio
                     maxVideo:maxVideo
                     roomMode:kMcu
               voiceActivated:voiceActivated];
  if (self) hostPassword_ = [hostPassword copy];
  return self;
}

- (instancetype)initWithMcuRoomId:(NSString*)roomId
                         roomName:(NSString*)roomName
                        appRoomId:(NSString*)appRoomId
                   voiceActivated:(BOOL)voiceActivated {
  return [self initWithRoomId:roomId
                     roomName:roomName
                    appRoomId:appRoomId
                      ownerId:nil
                  maxAttendee:5
                     maxAudio:5
                     maxVideo:5
                     roomMode:kMcu
               voiceActivated:voiceActivated];
}

- (instancetype)initWithNative:(const RoomInfo*)room {
  self = [super init];
  RoomInfo record = *room;
  if (self) [self copy:values::Copier::toObject record:record];
  return self;
}

- (RoomInfo)toCpp {
  RoomInfo record;
  [self copy:values::Copier::toRecord record:record];
  return record;
}

- (void)dealloc {
  for (NSString* const text :
       {roomId_, roomName_, appRoomId_, roomTopic_, ownerId_, hostId_, hostPassword_, confPassword_}) {
    [text release];
  }
  [super dealloc];
}

- (BOOL)isMcu {
  return (roomMode_ & kMcu) != 0;
}

- (void)setRoomModeFlag:(int32_t)flag {
  const uint32_t bits = static_cast<uint32_t>(flag) & ~1u;
  roomMode_ = flag & 1 ? roomMode_ & ~uint64_t{bits} : roomMode_ | bits;
}

- (BOOL)hasMode:(int32_t)flag {
  const uint32_t bits = static_cast<uint32_t>(flag) & ~1u;
  return (flag & 1) == ((roomMode_ & bits) == 0);
}

@end
