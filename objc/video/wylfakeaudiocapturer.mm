#import "wyl/objc/wylfakeaudiocapturer.h"

#include <mutex>
#include <utility>

#include "objc/platform/strong.h"
#include "wyl/resultcode.h"

using platform::Strong;
using qelv::wyl::FakeAudioCapturer;

namespace {

std::mutex lock;
WYLFakeAudioCapturer* shared;
int living = 0;  // All stand for the one of the kit, which the last one ends.

}  // namespace

@implementation WYLFakeAudioCapturer

+ (WYLFakeAudioCapturer*)instance {
  const std::lock_guard guard(lock);
  if (!shared) shared = [[WYLFakeAudioCapturer alloc] initShared];
  return [[shared retain] autorelease];
}

+ (NSInteger)destoryInstance {
  Strong<WYLFakeAudioCapturer*> last;  // Released without the lock.
  const std::lock_guard guard(lock);
  last = Strong<WYLFakeAudioCapturer*>::adopt(std::exchange(shared, nil));
  return WYL_Success;
}

+ (NSInteger)destory {
  return WYL_Success;
}

- (instancetype)init {
  const std::lock_guard guard(lock);
  return [self initShared];
}

/// With the lock.
- (instancetype)initShared {
  self = [super init];
  if (self) ++living;
  return self;
}

- (void)dealloc {
  {
    const std::lock_guard guard(lock);
    if (--living == 0) FakeAudioCapturer::Destroy(self.native);
  }
  [super dealloc];
}

- (FakeAudioCapturer*)native {
  return FakeAudioCapturer::Instance();  // The end of the engine ends it, too.
}

- (BOOL)isRunning {
  return self.native->isRunning();
}
- (NSInteger)enable:(BOOL)isEnabled {
  return self.native->enable(isEnabled);
}

- (NSInteger)inputCapturedFrame:(NSData*)samples
                     sampleRate:(NSInteger)sampleRate
                       channels:(NSInteger)channels
                            pts:(NSInteger)pts {
  if (!samples) return -1;
  return self.native->inputCapturedFrame(pts, int(sampleRate), int(channels),
                                         static_cast<const uint8_t*>([samples bytes]), [samples length]);
}

@end
