#import "wyl/objc/wyldevice.h"

#include "objc/values/copier.h"

using qelv::wyl::Camera;
using qelv::wyl::CameraType;
using qelv::wyl::Device;
using qelv::wyl::DeviceStatus;
using qelv::wyl::ScreenWindow;
using qelv::wyl::VideoDevice;

static_assert(WYLDevicePublished == int(DeviceStatus::published) && WYLDeviceMuted == int(DeviceStatus::muted) &&
              WYLCameraFront == int(CameraType::front) && WYLCameraBack == int(CameraType::back));

@implementation WYLDevice

@synthesize id = id_, name = name_, status = status_;

- (void)copy:(values::Copier)copy device:(Device&)record {
  copy(id_, record.id);
  copy(name_, record.name);
  copy(status_, record.status);
}

- (instancetype)initWithId:(NSString*)deviceId name:(NSString*)name {
  self = [super init];
  if (!self) return nil;
  id_ = [deviceId copy];
  name_ = [name copy];
  return self;
}

- (instancetype)initWithNative:(const Device*)device {
  self = [super init];
  Device record = *device;
  if (self) [self copy:values::Copier::toObject device:record];
  return self;
}

- (Device)toCpp {
  Device record;
  [self copy:values::Copier::toRecord device:record];
  return record;
}

- (void)dealloc {
  [id_ release];
  [name_ release];
  [super dealloc];
}

- (BOOL)isValid {
  return [id_ length] > 0;
}

- (void)setNewId:(NSString*)deviceId {
  [id_ autorelease];
  id_ = [deviceId copy];
}
- (void)setNewName:(NSString*)name {
  [name_ autorelease];
  name_ = [name copy];
}
- (void)updateName:(NSString*)name {
  [self setNewName:name];
}

- (BOOL)isEqual:(id)other {
  return other == self || ([other isKindOfClass:[WYLDevice class]] && [id_ isEqual:[(WYLDevice*)other id]]);
}
- (NSUInteger)hash {
  return [id_ hash];
}

@end

@implementation WYLVideoDevice

@synthesize level = level_, adescription = adescription_, deviceQualities = deviceQualities_,
            publishedQualities = publishedQualities_;

- (void)copy:(values::Copier)copy videoDevice:(VideoDevice&)record {
  copy(level_, record.level);
  copy(adescription_, record.description);
  copy(deviceQualities_, record.deviceQualities);
  copy(publishedQualities_, record.publishedQualities);
}

- (instancetype)initWithNative:(const VideoDevice*)device {
  self = [super initWithNative:device];
  VideoDevice record = *device;
  if (self) [self copy:values::Copier::toObject videoDevice:record];
  return self;
}

- (VideoDevice)toCpp {
  VideoDevice record;
  static_cast<Device&>(record) = [super toCpp];
  [self copy:values::Copier::toRecord videoDevice:record];
  return record;
}

- (void)dealloc {
  [adescription_ release];
  [deviceQualities_ release];
  [publishedQualities_ release];
  [super dealloc];
}

@end

@implementation WYLCamera

@synthesize type = type_;

- (instancetype)initWithDeviceId:(NSString*)deviceId name:(NSString*)name {
  return [self initWithId:deviceId name:name];
}

- (instancetype)initWithNative:(const Camera*)camera {
  self = [super initWithNative:camera];
  if (self) type_ = int(camera->type);
  return self;
}

- (Camera)toCpp {
  Camera record;
  static_cast<VideoDevice&>(record) = [super toCpp];
  record.type = static_cast<CameraType>(type_);
  return record;
}

@end

@implementation WYLScreenWindow

- (instancetype)initWithNative:(const ScreenWindow*)screen {
  return [super initWithNative:screen];
}

- (ScreenWindow)toCpp {
  ScreenWindow record;
  static_cast<VideoDevice&>(record) = [super toCpp];
  return record;
}

@end
