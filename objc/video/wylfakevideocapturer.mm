#import "wyl/objc/wylfakevideocapturer.h"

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

  const std::shared_ptr<platform::Period> life = std::make_shared<platform::Period>();
  wylimp::WYLVideoCapturerObserver observer;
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
  if (parts_) [self destory];
  delete parts_;
  [super dealloc];
}

- (void)destory {
  parts_->life->end();
  if (parts_->native) FakeVideoCapturer::Destroy(std::exchange(parts_->native, nullptr));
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
  return self.native && self.native->isRunning();
}
- (void)enableLandscape:(BOOL)isEnabled {
  if (self.native) self.native->enableLandscape(isEnabled);
}

- (NSInteger)inputCapturedFrame:(NSData*)frame
                              w:(NSInteger)width
                              h:(NSInteger)height
                       rotation:(NSInteger)rotation
                         mirror:(BOOL)mirror
                            pts:(NSInteger)pts {
  if (!self.native) return WYL_Error_NoNativeobject;
  if (!frame) return -1;
  return self.native->inputCapturedFrame(pts, parts_->format, int(width), int(height),
                                         static_cast<const uint8_t*>([frame bytes]), [frame length], int(rotation),
                                         mirror);
}

- (NSInteger)inputCapturedFrame2:(NSUInteger)length
                      fourFormat:(int)format
                         address:(const uint8_t*)address
                               w:(NSInteger)width
                               h:(NSInteger)height
                        rotation:(NSInteger)rotation
                          mirror:(BOOL)mirror
                             pts:(NSInteger)pts {
  if (!self.native) return WYL_Error_NoNativeobject;
  parts_->setFormat(format);
  return self.native->inputCapturedFrame(pts, parts_->format, int(width), int(height), address, length, int(rotation),
                                         mirror);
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
  if (!self.native) return WYL_Error_NoNativeobject;
  parts_->setFormat(format);
  return self.native->inputYUVFrame(pts, parts_->format, int(width), int(height), int(stride), address, length,
                                    int(rotation), mirror);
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
  if (!self.native) return WYL_Error_NoNativeobject;
  parts_->setFormat(format);
  return self.native->inputYUVFrame(pts, parts_->format, int(width), int(height), int(stride), yPlane, uvPlane,
                                    int(rotation), mirror);
}

@end
