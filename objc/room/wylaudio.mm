#import "wyl/objc/wylaudio.h"

#include "objc/room/calls.h"
#import "objc/room/module.h"
#include "objc/room/soundreceivers.h"
#include "objc/values/copier.h"

using qelv::wyl::AudioInfo;
using qelv::wyl::DeviceStatus;
using qelv::wyl::IMAudio;
using qelv::wyl::MediaPlayEvents;
using values::toCpp;
using values::toObjC;
using wylimp::call;

static_assert(WYLMediaPlayStarted == int(MediaPlayEvents::started) &&
              WYLMediaPlayStopped == int(MediaPlayEvents::stopped));

namespace wylimp {

class WYLAudioObserver final : public platform::Observer<WYLAudio*, id<WYLAudioDelegate>>, public IMAudio::IListener {
 public:
  using Observer::Observer;

  void onMicrophoneStatusNotify(DeviceStatus status, const std::string& userId) override {
    tell(@selector(onMicrophoneStatusNotify:fromUser:),
         [=](auto delegate) { [delegate onMicrophoneStatusNotify:uint32_t(status) fromUser:toObjC(userId)]; });
  }
  void onAudioLevelMonitorNotify(const AudioInfo& levels) override {
    tell(@selector(onAudioLevelMonitorNotify:),
         [=](auto delegate) { [delegate onAudioLevelMonitorNotify:toObjC<WYLAudioInfo>(levels)]; });
  }
  void onOpenMicrophoneResult(int result) override {
    tell(@selector(onOpenMicrophoneResult:), [=](auto delegate) { [delegate onOpenMicrophoneResult:result]; });
  }
  void onCloseMicrophoneResult(int result) override {
    tell(@selector(onCloseMicrophoneResult:), [=](auto delegate) { [delegate onCloseMicrophoneResult:result]; });
  }
  void onMediaPlayNotify(const std::string& roomId, const std::string& playId, const std::string& userId,
                         MediaPlayEvents event) override {
    tell(@selector(onMediaPlayNotify:playId:userId:status:), [=](auto delegate) {
      [delegate onMediaPlayNotify:toObjC(roomId) playId:toObjC(playId) userId:toObjC(userId) status:uint32_t(event)];
    });
  }
  void onMp4ImporterUserAudioStateNotify(uint32_t milliseconds) override {
    tell(@selector(onMediaPlayNotify:), [=](auto delegate) { [delegate onMediaPlayNotify:milliseconds]; });
  }
};

}  // namespace wylimp

struct WYLAudioParts : wylimp::Listening<IMAudio, wylimp::WYLAudioObserver> {
  WYLAudioParts(const std::shared_ptr<wylimp::Listeners>& listeners, IMAudio* native, WYLAudio* owner)
      : Listening(listeners, native, owner), receivers(listeners, native, owner) {}

  wylimp::SoundReceivers receivers;
};

@implementation WYLAudio

+ (WYLAudio*)getAudio:(WYLRoom*)room {
  return (WYLAudio*)[room getModule:WYLModuleAudio];
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super initWithRoom:room type:WYLModuleAudio];
  if (self) audio_ = new WYLAudioParts([room listeners], room.nativeAudio, self);
  return self;
}

- (void)dealloc {
  delete audio_;
  [super dealloc];
}

- (IMAudio*)native {
  return audio_->native();
}

- (id<WYLAudioDelegate>)delegate {
  return audio_->observer.delegate();
}
- (void)setDelegate:(id<WYLAudioDelegate>)delegate {
  audio_->observer.setDelegate(delegate);
}

// The own microphone.

- (NSInteger)openMicrophone {
  return call(self.native, &IMAudio::openMicrophone);
}
- (NSInteger)closeMicrophone {
  return call(self.native, &IMAudio::closeMicrophone);
}
- (NSInteger)muteMicrophone {
  return call(self.native, &IMAudio::muteMicrophone);
}
- (NSInteger)unmuteMicrophone {
  return call(self.native, &IMAudio::unmuteMicrophone);
}
- (BOOL)ismuteMicrophone {
  return self.native && self.native->ismuteMicrophone();
}
- (BOOL)isOpenMicrophone {
  return [self getMicrophoneStatus] > WYLDeviceReady;
}
- (int)getMicrophoneStatus {
  return self.native ? int(self.native->getMicrophoneStatus()) : WYLDeviceNone;
}

// What is heard.

- (NSInteger)muteSpeaker {
  return call(self.native, &IMAudio::muteSpeaker);
}
- (NSInteger)unmuteSpeaker {
  return call(self.native, &IMAudio::unmuteSpeaker);
}
- (BOOL)ismuteSpeaker {
  return self.native && self.native->ismuteSpeaker();
}

- (NSInteger)muteAudio:(NSString*)userId {
  return call(self.native, &IMAudio::muteAudio, userId);
}
- (NSInteger)unmuteAudio:(NSString*)userId {
  return call(self.native, &IMAudio::unmuteAudio, userId);
}
- (BOOL)ismuteAudio:(NSString*)userId {
  return self.native && userId && self.native->ismuteAudio(toCpp(userId));
}

- (NSInteger)monitorAudioLevel {
  return call(self.native, &IMAudio::monitorAudioLevel);
}
- (NSInteger)unmonitorAudioLevel {
  return call(self.native, &IMAudio::unmonitorAudioLevel);
}
- (BOOL)ismonitorAudioLevel {
  return self.native && self.native->ismonitorAudioLevel();
}

// The microphones of others.

- (int)getRemoteMicrophoneStatus:(NSString*)userId {
  return self.native && userId ? int(self.native->getRemoteMicrophoneStatus(toCpp(userId))) : WYLDeviceNone;
}
- (NSInteger)remotecmdOpenMicrophone:(NSString*)userId {
  return call(self.native, &IMAudio::remotecmdOpenMicrophone, userId);
}
- (NSInteger)remotecmdCloseMicrophone:(NSString*)userId {
  return call(self.native, &IMAudio::remotecmdCloseMicrophone, userId);
}
- (NSInteger)remotecmdMuteMicrophone:(NSString*)userId {
  return call(self.native, &IMAudio::remotecmdMuteMicrophone, userId);
}
- (NSInteger)remotecmdUnmuteMicrophone:(NSString*)userId {
  return call(self.native, &IMAudio::remotecmdUnmuteMicrophone, userId);
}

// Sound as samples.

- (id<WYLAudioMixerDataDelegate>)mixerDataDelegate {
  return audio_->receivers.mix();
}
- (void)setMixerDataDelegate:(id<WYLAudioMixerDataDelegate>)receiver {
  [self setMixerDataListener:receiver sampleRate:44100];
}
- (NSInteger)setMixerDataListener:(id<WYLAudioMixerDataDelegate>)receiver sampleRate:(NSInteger)sampleRate {
  return [self setMixerDataListener2:receiver sampleRate:sampleRate channels:1];
}
- (NSInteger)setMixerDataListener2:(id<WYLAudioMixerDataDelegate>)receiver
                        sampleRate:(NSInteger)sampleRate
                          channels:(NSInteger)channels {
  if (!self.native) return -1;
  return audio_->receivers.setMix(receiver, static_cast<unsigned>(sampleRate), static_cast<unsigned>(channels));
}

- (NSInteger)registerPCMDataListener:(id<WYLAudioMixerDataDelegate>)receiver
                          sampleRate:(NSInteger)sampleRate
                            channels:(NSInteger)channels
                              userId:(NSString*)userId {
  if (!self.native || !userId) return -1;
  return audio_->receivers.setVoice(toCpp(userId), receiver, static_cast<unsigned>(sampleRate),
                                    static_cast<unsigned>(channels));
}
- (NSInteger)unregisterPCMDataListener:(NSString*)userId {
  return self.native && userId ? audio_->receivers.endVoice(toCpp(userId)) : -1;
}

// Others.

- (void)setPublishAudioKeepAliveTime:(NSInteger)time {
  if (self.native) self.native->setPublishKeepAliveTime(static_cast<int>(time));
}
- (NSInteger)setSpeakerMode:(int)mode {
  return WYL_Success;
}
- (NSInteger)playVoice:(NSString*)filePath {
  return filePath ? WYL_Error_Not_Implemented : -1;
}
- (NSInteger)stopVoice {
  return WYL_Error_Not_Implemented;
}

@end
