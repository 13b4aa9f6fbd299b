#ifndef WYL_OBJC_WYLROOMINFO_H_
#define WYL_OBJC_WYLROOMINFO_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include "wyl/roominfo.h"
#endif

enum { WYLRoomScheduled = 0, WYLRoomOpening = 1, WYLRoomLocked = 2, WYLRoomClosed = 3 };

/// State of a joined room's connections: the first four speak of signalling, the last two of media.
enum {
  WYLConnectionInit = 0,
  WYLConnectionConnecting = 1,
  WYLConnectionConnected = 2,
  WYLConnectionFailed = 3,
  WYLConnectionDataConnecting = 4,
  WYLConnectionDataConnected = 5,
};

/// A room as the service describes it.
WYL_API
@interface WYLRoomInfo : NSObject {
 @private
  NSString* roomId_;
  NSString* roomName_;
  NSString* appRoomId_;
  NSString* roomTopic_;
  NSString* ownerId_;
  NSString* hostId_;
  NSString* hostPassword_;
  NSString* confPassword_;
  uint64_t startTime_;
  uint64_t duration_;
  uint64_t bandwidth_;
  uint64_t maxAttendee_;
  uint64_t maxAudio_;
  uint64_t maxVideo_;
  uint64_t roomMode_;
  BOOL enable_voice_activated_;
}
@property(nonatomic, readonly) NSString* roomId;
@property(nonatomic, readonly) NSString* roomName;
@property(nonatomic, readonly) NSString* appRoomId;  ///< The application's own id for the room.
@property(nonatomic, readonly) NSString* roomTopic;
@property(nonatomic, readonly) NSString* ownerId;
@property(nonatomic, readonly) NSString* hostId;
@property(nonatomic, readonly) NSString* hostPassword;
@property(nonatomic, readonly) NSString* confPassword;
@property(nonatomic, readonly) uint64_t startTime;  ///< Seconds, as the room server gives it.
@property(nonatomic, readonly) uint64_t duration;   ///< Seconds.
@property(nonatomic, readonly) uint64_t bandwidth;
@property(nonatomic, readonly) uint64_t maxAttendee;
@property(nonatomic, readonly) uint64_t maxAudio;
@property(nonatomic, readonly) uint64_t maxVideo;
@property(nonatomic, readonly) uint64_t roomMode;
@property(nonatomic, readonly) BOOL enable_voice_activated;

- (instancetype)initWithRoomId:(NSString*)roomId
                      roomName:(NSString*)roomName
                     appRoomId:(NSString*)appRoomId
                       ownerId:(NSString*)ownerId
                   maxAttendee:(uint64_t)maxAttendee
                      maxAudio:(uint64_t)maxAudio
                      maxVideo:(uint64_t)maxVideo
                      roomMode:(uint64_t)roomMode
                voiceActivated:(BOOL)voiceActivated;

// Rooms whose media go through the server.

- (instancetype)initWithMcuAppRoomId:(NSString*)appRoomId
                            roomName:(NSString*)roomName
                        hostPassword:(NSString*)hostPassword
                         maxAttendee:(uint64_t)maxAttendee
                            maxAudio:(uint64_t)maxAudio
                            maxVideo:(uint64_t)maxVideo
                      voiceActivated:(BOOL)voiceActivated;
/// For five people.
- (instancetype)initWithMcuRoomId:(NSString*)roomId
                         roomName:(NSString*)roomName
                        appRoomId:(NSString*)appRoomId
                   voiceActivated:(BOOL)voiceActivated;
- (BOOL)isMcu;

/// Sets the bits of `flag` in `roomMode`. With bit 0, clears the others.
- (void)setRoomModeFlag:(int32_t)flag;
/// Whether any of these bits is set. With bit 0, whether none of the others is.
- (BOOL)hasMode:(int32_t)flag;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::RoomInfo*)room;
- (qelv::wyl::RoomInfo)toCpp;
#endif
@end

#endif  // WYL_OBJC_WYLROOMINFO_H_
