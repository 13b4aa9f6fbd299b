#ifndef WYL_OBJC_WYLAUDIOEXPORT_H_
#define WYL_OBJC_WYLAUDIOEXPORT_H_

#import "wyl/objc/wylmodule.h"

#ifdef __cplusplus
#include "wyl/iaudioexport.h"
#endif

/// Called on a thread of the kit, as `WYLAudioMixerDataDelegate`. `timestamp` counts nanoseconds.
@protocol WYLAudioExportDelegate <NSObject>
@optional
- (void)onAudioStreamOut:(NSData*)data
                  userId:(NSString*)userId
               timestamp:(uint64_t)timestamp
              sampleRate:(NSInteger)sampleRate
                channels:(NSInteger)channels;
@end

/// Delivers the voice of one participant of a room, or the own one, as samples of 16 bits.
WYL_API
@interface WYLAudioExport : WYLModule {
 @private
  struct WYLAudioExportParts* audioExport_;
}
@property(nonatomic, assign) id<WYLAudioExportDelegate> delegate;  ///< Weak.

+ (WYLAudioExport*)getAudioExport:(WYLRoom*)room;

/// With 8000, 16000 or 44100 samples a second, in one channel or two; `WYL_Failture` for others. `stopExport` has to
/// come before the next call.
- (NSInteger)selectUser4Export:(NSString*)userId sampleRate:(NSInteger)sampleRate channels:(NSInteger)channels;
- (NSInteger)stopExport;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::IAudioExport* native;  ///< Its listener is this object's.
#endif
@end

#endif  // WYL_OBJC_WYLAUDIOEXPORT_H_
