#import "wyl/objc/wylaudioexport.h"

#include "objc/room/calls.h"
#import "objc/room/module.h"

using qelv::wyl::IAudioExport;
using values::toObjC;

namespace wylimp {

class WYLAudioExportObserver final : public platform::Observer<WYLAudioExport*, id<WYLAudioExportDelegate>>,
                                     public IAudioExport::IListener {
 public:
  using Observer::Observer;

  void onAudioStreamOut(const std::string& userId, uint64_t timestamp, int sampleRate, int channels,
                        const uint8_t* data, uint32_t length) override {
    tellHere(@selector(onAudioStreamOut:userId:timestamp:sampleRate:channels:), [&](auto delegate) {
      [delegate onAudioStreamOut:[NSData dataWithBytes:data length:length]  // The delegate may keep it.
                          userId:toObjC(userId)
                       timestamp:timestamp
                      sampleRate:sampleRate
                        channels:channels];
    });
  }
};

}  // namespace wylimp

struct WYLAudioExportParts : wylimp::Listening<IAudioExport, wylimp::WYLAudioExportObserver> {
  using Listening::Listening;
};

@implementation WYLAudioExport

+ (WYLAudioExport*)getAudioExport:(WYLRoom*)room {
  return (WYLAudioExport*)[room getModule:WYLModuleAudioExport];
}

- (instancetype)initWithRoom:(WYLRoom*)room {
  self = [super initWithRoom:room type:WYLModuleAudioExport];
  if (self) audioExport_ = new WYLAudioExportParts([room listeners], room.nativeAudioExport, self);
  return self;
}

- (void)dealloc {
  delete audioExport_;
  [super dealloc];
}

- (IAudioExport*)native {
  return audioExport_->native();
}

- (id<WYLAudioExportDelegate>)delegate {
  return audioExport_->observer.delegate();
}
- (void)setDelegate:(id<WYLAudioExportDelegate>)delegate {
  audioExport_->observer.setDelegate(delegate);
}

- (NSInteger)selectUser4Export:(NSString*)userId sampleRate:(NSInteger)sampleRate channels:(NSInteger)channels {
  return wylimp::call(self.native, &IAudioExport::selectUser4Export, userId, sampleRate, channels);
}

- (NSInteger)stopExport {
  return wylimp::call(self.native, &IAudioExport::stopExport);
}

@end
