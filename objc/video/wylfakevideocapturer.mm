#import "wyl/objc/wylfakevideocapturer.h"

#include <mutex>
#include <shared_mutex>
#include <utility>

#include "objc/platform/observer.h"
#include "wyl/resultcode.h"

using qelv::wyl::FakeVideoCapturer;
using qelv::wyl::FourCC;

namespace wylimp {

class WYLVideoCapturerObserver final
    : public platform::Observer<WYLFakeVideoCapturer*, id<WYLFakeVideoCapturerDelegate>>,
      public FakeVideoCapturer::Listener {
 public:
  using Observer::Observer;

  bool onStart() override {
    tell(@selector(onStart), [](auto delegate) { [delegate onStart]; });
    return true;
  }
  void onStop() override {
    tellHere(@selector(onStop), [](auto delegate) { [delegate onStop]; });
  }
};

}  // namespace wylimp

struct WYLFakeVideoCapturerParts {
  WYLFakeVideoCapturerParts(WYLFakeVideoCapturer* owner, id<WYLFakeVideoCapturerDelegate> delegate)
      : observer(owner, life) {
    observer.setDelegate(delegate);
    life->begin();
  }

  /// 999 when it has ended. It does not end meanwhile, whichever thread feeds it.
  template <typename Call>
  NSInteger withNative(const Call& call) {
    const std::shared_lock lock(isUsed);
    return native ? call(*native) : WYL_Error_NoNativeobject;
  }

  void end() {
    life->end();
    std::unique_lock lock(isUsed);
    FakeVideoCapturer* const last = std::exchange(native, nullptr);
    lock.unlock();  // Who is told of the end may feed it once more.
    if (last) FakeVideoCapturer::Destroy(last);
  }

  const std::shared_ptr<platform::Period> life = std::make_shared<platform::Period>();
  wylimp::WYLVideoCapturerObserver observer;
  std::shared_mutex isUsed;
  FakeVideoCapturer* native = nullptr;
  int chosenFormat = 0;
  FourCC format = FourCC::I420;  // Of the next picture.
  BOOL isScreen = NO;

  void setFormat(int number) {
    constexpr FourCC kFormats[] = {FourCC::I420, FourCC::YV12, FourCC::NV21, FourCC::NV12};
    if (number >= 0 && number < int(std::size(kFormats))) format = kFormats[number];
  }
};

@implementation WYLFakeVideoCapturer

- (instancetype)init {
  return [self initWithDelegate:nil fourFormat:WYLFormatI420 isScreen:NO];
}

- (instancetype)initWithDelegate:(id<WYLFakeVideoCapturerDelegate>)delegate
                      fourFormat:(int)format
                        isScreen:(BOOL)isScreen {
  self = [super init];
  if (!self) return nil;
  parts_ = new WYLFakeVideoCapturerParts(self, delegate);
  parts_->chosenFormat = format;
  parts_->setFormat(format);
  parts_->isScreen = isScreen;
  parts_->native = FakeVideoCapturer::Create(&parts_->observer, parts_->format, isScreen);
  if (!parts_->native) {
    [self release];
    return nil;
  }
  return self;
}

- (void)dealloc {
  if (parts_) parts_->end();
  delete parts_;
  [super dealloc];
}

- (void)destory {
  parts_->end();
}

- (FakeVideoCapturer*)native {
  return parts_->native;
}
- (int)fourFormat {
  return parts_->chosenFormat;
}
- (BOOL)isScreen {
  return parts_->isScreen;
}
- (id<WYLFakeVideoCapturerDelegate>)delegate {
  return parts_->observer.delegate();
}
- (void)setDelegate:(id<WYLFakeVideoCapturerDelegate>)delegate {
  parts_->observer.setDelegate(delegate);
}

- (BOOL)isRunning {
  const std::shared_lock lock(parts_->isUsed);
  return parts_->native && parts_->native->isRunning();
}
- (void)enableLandscape:(BOOL)isEnabled {
  parts_->withNative([=](FakeVideoCapturer& native) {
    native.enableLandscape(isEnabled);
    return WYL_Success;
  });
}

- (NSInteger)inputCapturedFrame:(NSData*)frame
                              w:(NSInteger)width
                              h:(NSInteger)height
                       rotation:(NSInteger)rotation
                         mirror:(BOOL)mirror
                            pts:(NSInteger)pts {
  return parts_->withNative([=](FakeVideoCapturer& native) {
    if (!frame) return -1;
    return native.inputCapturedFrame(pts, parts_->format, int(width), int(height),
                                     static_cast<const uint8_t*>([frame bytes]), [frame length], int(rotation), mirror);
  });
}

- (NSInteger)inputCapturedFrame2:(NSUInteger)length
                      fourFormat:(int)format
                         address:(const uint8_t*)address
                               w:(NSInteger)width
                               h:(NSInteger)height
                        rotation:(NSInteger)rotation
                          mirror:(BOOL)mirror
                             pts:(NSInteger)pts {
  return parts_->withNative([=](FakeVideoCapturer& native) {
    parts_->setFormat(format);
    return native.inputCapturedFrame(pts, parts_->format, int(width), int(height), address, length, int(rotation),
                                     mirror);
  });
}

- (NSInteger)inputYUVFrame:(NSUInteger)length
                fourFormat:(int)format
                   address:(const uint8_t*)address
                    stride:(NSInteger)stride
                         w:(NSInteger)width
                         h:(NSInteger)height
                  rotation:(NSInteger)rotation
                    mirror:(BOOL)mirror
                       pts:(NSInteger)pts {
  return parts_->withNative([=](FakeVideoCapturer& native) {
    parts_->setFormat(format);
    return native.inputYUVFrame(pts, parts_->format, int(width), int(height), int(stride), address, length,
                                int(rotation), mirror);
  });
}

- (NSInteger)inputYUVFrame2:(NSInteger)pts
                 fourFormat:(int)format
                          w:(NSInteger)width
                          h:(NSInteger)height
                     stride:(NSInteger)stride
                    yAdress:(const uint8_t*)yPlane
                   uvAdress:(const uint8_t*)uvPlane
                   rotation:(NSInteger)rotation
                     mirror:(BOOL)mirror {
  return parts_->withNative([=](FakeVideoCapturer& native) {
    parts_->setFormat(format);
    return native.inputYUVFrame(pts, parts_->format, int(width), int(height), int(stride), yPlane, uvPlane,
                                int(rotation), mirror);
  });
}

@end
