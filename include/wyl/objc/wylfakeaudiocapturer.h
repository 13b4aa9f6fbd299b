#ifndef WYL_OBJC_WYLFAKEAUDIOCAPTURER_H_
#define WYL_OBJC_WYLFAKEAUDIOCAPTURER_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include "wyl/fakeaudiocapturer.h"
#endif

/// Sound that the application feeds in place of the microphone's, in all rooms whose microphone is open. Music needs
/// options that fakeaudiocapturer.h names.
///
///   [[WYLFakeAudioCapturer instance] enable:YES];
///   [[WYLAudio getAudio:room] openMicrophone];
///   while (playing) [[WYLFakeAudioCapturer instance] inputCapturedFrame:data sampleRate:44100 channels:2 pts:0];
WYL_API
@interface WYLFakeAudioCapturer : NSObject
+ (WYLFakeAudioCapturer*)instance;
/// The microphone is heard again, and the next `instance` begins anew. Returns 0.
+ (NSInteger)destoryInstance;
+ (NSInteger)destory;  ///< Has no effect: 0.

- (BOOL)isRunning;
- (NSInteger)enable:(BOOL)isEnabled;

/// Any number of 16-bit samples, left and right in turn, at the pace of time. From any thread.
- (NSInteger)inputCapturedFrame:(NSData*)samples
                     sampleRate:(NSInteger)sampleRate
                       channels:(NSInteger)channels
                            pts:(NSInteger)pts;

#ifdef __cplusplus
@property(nonatomic, readonly) qelv::wyl::FakeAudioCapturer* native;
#endif
@end

#endif  // WYL_OBJC_WYLFAKEAUDIOCAPTURER_H_
