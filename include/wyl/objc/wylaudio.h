#ifndef WYL_OBJC_WYLAUDIO_H_
#define WYL_OBJC_WYLAUDIO_H_

#import "wyl/objc/wyldevice.h"
#import "wyl/objc/wylmodule.h"

#ifdef __cplusplus
#include "wyl/imaudio.h"
#endif

enum { WYLMediaPlayStarted = 0, WYLMediaPlayStopped = 1 };

/// How loud everybody is, from 0 to 10. A quiet voice has 0, too.
WYL_API
@interface WYLAudioInfo : NSObject {
 @private
  int64_t inputLevel_;
  int64_t outputLevel_;
  NSDictionary* activeStreams_;
}
@property(nonatomic, assign) int64_t inputLevel;   ///< The own microphone; 0 while it is muted.
@property(nonatomic, assign) int64_t outputLevel;  ///< Not measured: always 0.
@property(nonatomic, readonly)
    NSDictionary* activeStreams;  ///< `NSNumber` by user id, for each microphone that is heard.

- (BOOL)isValid;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::AudioInfo*)levels;
#endif
@end

@protocol WYLAudioDelegate <NSObject>
@optional
/// A microphone, the own one or another, has come (`WYLDeviceReady`), is heard, is muted or is gone.
- (void)onMicrophoneStatusNotify:(uint32_t)status fromUser:(NSString*)userId;
/// Twice a second after `monitorAudioLevel`, while anybody can be heard.
- (void)onAudioLevelMonitorNotify:(WYLAudioInfo*)levels;
// Each accepted call has one result.
- (void)onOpenMicrophoneResult:(NSInteger)result;
- (void)onCloseMicrophoneResult:(NSInteger)result;
/// The service has begun or ended to play a media file into a room, as the user `userId`.
- (void)onMediaPlayNotify:(NSString*)roomId playId:(NSString*)playId userId:(NSString*)userId status:(uint32_t)status;
/// While it plays: how much of its sound has arrived, in milliseconds. Five times a second.
- (void)onMediaPlayNotify:(uint32_t)milliseconds;
@end

/// Receives sound as samples of 16 bits, left and right in turn. Called on a thread of the kit, one call at a time, a
/// hundred times a second or less. It must not block, nor wait for the main thread, which may be waiting for it.
@protocol WYLAudioMixerDataDelegate <NSObject>
@optional
/// `pts` only tells how far two calls are apart: in milliseconds for one voice, in nanoseconds for everybody together.
- (void)onAudioData:(NSString*)userId
               data:(NSData*)data
                pts:(uint64_t)pts
         sampleRate:(NSUInteger)sampleRate
           channels:(NSUInteger)channels;
@end

/// The sound of a room. Whoever has opened his microphone is heard by everybody, without further ado.
WYL_API
@interface WYLAudio : WYLModule {
 @private
  struct WYLAudioParts* audio_;
}
@property(nonatomic, assign) id<WYLAudioDelegate> delegate;  ///< Weak.
/// Weak. Receives everybody together, in one channel with 44100 samples a second.
@property(nonatomic, assign) id<WYLAudioMixerDataDelegate> mixerDataDelegate;

+ (WYLAudio*)getAudio:(WYLRoom*)room;

/// Lets the room hear the microphone in use. `WYL_Error_Not_Found` without one.
- (NSInteger)openMicrophone;
- (NSInteger)closeMicrophone;
/// Silences an open microphone. The others see that it is muted.
- (NSInteger)muteMicrophone;
- (NSInteger)unmuteMicrophone;
- (BOOL)ismuteMicrophone;  ///< Also without a microphone.
- (BOOL)isOpenMicrophone;  ///< Also while it is muted.
- (int)getMicrophoneStatus;

/// Everybody else, also who comes later, until it is undone.
- (NSInteger)muteSpeaker;
- (NSInteger)unmuteSpeaker;
- (BOOL)ismuteSpeaker;

/// One participant. Nobody else notices.
- (NSInteger)muteAudio:(NSString*)userId;
- (NSInteger)unmuteAudio:(NSString*)userId;
- (BOOL)ismuteAudio:(NSString*)userId;

- (NSInteger)monitorAudioLevel;
- (NSInteger)unmonitorAudioLevel;
- (BOOL)ismonitorAudioLevel;

- (int)getRemoteMicrophoneStatus:(NSString*)userId;
// Have another participant's client do it, which does not ask its user. What it did is seen by
// `onMicrophoneStatusNotify:fromUser:`.
- (NSInteger)remotecmdOpenMicrophone:(NSString*)userId;
- (NSInteger)remotecmdCloseMicrophone:(NSString*)userId;
- (NSInteger)remotecmdMuteMicrophone:(NSString*)userId;
- (NSInteger)remotecmdUnmuteMicrophone:(NSString*)userId;

// Everybody together, with 16000, 44100 or 48000 samples a second (`WYL_Error_Invalid_Arg` for others), in one channel
// or two. Nil ends it.

- (NSInteger)setMixerDataListener:(id<WYLAudioMixerDataDelegate>)receiver sampleRate:(NSInteger)sampleRate;
- (NSInteger)setMixerDataListener2:(id<WYLAudioMixerDataDelegate>)receiver
                        sampleRate:(NSInteger)sampleRate
                          channels:(NSInteger)channels;

/// One participant, or the own voice as it is sent, with 8000, 16000, 44100 or 48000 samples a second. Each of them has
/// a receiver of his own. `WYL_Error_Wrong_Status` while the microphone is not open.
- (NSInteger)registerPCMDataListener:(id<WYLAudioMixerDataDelegate>)receiver
                          sampleRate:(NSInteger)sampleRate
                            channels:(NSInteger)channels
                              userId:(NSString*)userId;
- (NSInteger)unregisterPCMDataListener:(NSString*)userId;

/// How long, in milliseconds, the service keeps a microphone open that has fallen silent with its client.
- (void)setPublishAudioKeepAliveTime:(NSInteger)time;
- (NSInteger)setSpeakerMode:(int)mode;       ///< There is one: 0.
- (NSInteger)playVoice:(NSString*)filePath;  ///< Not supported: `WYL_Error_Not_Implemented`.
- (NSInteger)stopVoice;                      ///< Not supported: `WYL_Error_Not_Implemented`.

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::IMAudio* native;  ///< Its listener is this object's.
#endif
@end

#endif  // WYL_OBJC_WYLAUDIO_H_
