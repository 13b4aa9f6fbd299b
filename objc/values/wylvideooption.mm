#import "wyl/objc/wylvideooption.h"

#include <utility>

#include "objc/values/copier.h"

using qelv::wyl::AudioParams;
using qelv::wyl::CameraCapability;
using qelv::wyl::PublishVideoOptions;
using qelv::wyl::StreamType;
using qelv::wyl::VideoCodec;
using qelv::wyl::VideoDeviceOptions;
using qelv::wyl::VideoQuality;
using qelv::wyl::VideoRatio;

static_assert(WYLStreamAssist2 == int(StreamType::assist2) && WYLQualityHigh == int(VideoQuality::high) &&
              WYLRatioCif == int(VideoRatio::cif) && WYLCodecH265 == int(VideoCodec::h265));

@implementation WYLCameraCapability

@synthesize width = width_, height = height_, maxFPS = maxFPS_, catX = catX_, catY = catY_, catW = catW_, catH = catH_;

- (void)copy:(values::Copier)copy record:(CameraCapability&)record {
  copy(width_, record.width);
  copy(height_, record.height);
  copy(maxFPS_, record.maxFPS);
  copy(catX_, record.catx);
  copy(catY_, record.caty);
  copy(catW_, record.catw);
  copy(catH_, record.cath);
}

- (instancetype)initWithWidth:(int64_t)width height:(int64_t)height fps:(int64_t)fps {
  self = [super init];
  if (!self) return nil;
  width_ = width;
  height_ = height;
  maxFPS_ = fps;
  return self;
}

- (instancetype)initWithNative:(const CameraCapability*)capability {
  self = [super init];
  CameraCapability record = *capability;
  if (self) [self copy:values::Copier::toObject record:record];
  return self;
}

- (CameraCapability)toCpp {
  CameraCapability record;
  [self copy:values::Copier::toRecord record:record];
  return record;
}

- (BOOL)isEqual:(id)other {
  if (![other isKindOfClass:[WYLCameraCapability class]]) return NO;
  WYLCameraCapability* const capability = other;
  return width_ == capability.width && height_ == capability.height && maxFPS_ == capability.maxFPS;
}
- (NSUInteger)hash {
  return static_cast<NSUInteger>((width_ * 31 + height_) * 31 + maxFPS_);
}

@end

struct WYLVideoDeviceOptionsParts {
  VideoDeviceOptions record;
};

@implementation WYLVideoDeviceOptions

- (instancetype)init {
  return [self initWithInt32:0];
}

- (instancetype)initWithInt32:(uint32_t)options {
  self = [super init];
  if (self) parts_ = new WYLVideoDeviceOptionsParts{VideoDeviceOptions(options)};
  return self;
}

- (instancetype)initWithNative:(const VideoDeviceOptions*)options {
  return [self initWithInt32:options->optionset];
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (VideoDeviceOptions)toCpp {
  return parts_->record;
}
- (uint32_t)toInt {
  return parts_->record.optionset;
}

- (BOOL)hasQuality:(int)quality {
  return parts_->record.hasQuality(static_cast<VideoQuality>(quality));
}
- (NSInteger)setCapabilities:(NSArray*)capabilities {
  return parts_->record.setCapabilities([self objc2cppCapabilities:capabilities]);
}
- (NSMutableArray*)getCapabilities {
  return values::toObjC<WYLCameraCapability>(parts_->record.getCapabilities());
}

- (std::vector<CameraCapability>)objc2cppCapabilities:(NSArray*)capabilities {
  std::vector<CameraCapability> records;
  for (WYLCameraCapability* const capability in capabilities) {
    if ([capability isKindOfClass:[WYLCameraCapability class]]) records.push_back([capability toCpp]);
  }
  return records;
}
- (NSMutableArray*)cpp2objcCapabilities:(std::vector<CameraCapability>*)capabilities {
  return values::toObjC<WYLCameraCapability>(std::exchange(*capabilities, {}));
}

@end

struct WYLPublishVideoOptionsParts {
  PublishVideoOptions record;
};

@implementation WYLPublishVideoOptions

- (instancetype)init {
  const PublishVideoOptions none;
  return [self initWithNative:&none];
}

- (instancetype)initWithCapability:(WYLCameraCapability*)capability codec:(int)codec {
  self = [self init];
  if (self) [self setStreamOptionsWithCapability:WYLStreamMain capability:capability codec:codec];
  return self;
}

- (instancetype)initWithInt32:(uint32_t)options {
  const PublishVideoOptions record(options);
  return [self initWithNative:&record];
}

- (instancetype)initWithNative:(const PublishVideoOptions*)options {
  self = [super init];
  if (self) parts_ = new WYLPublishVideoOptionsParts{*options};
  return self;
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (PublishVideoOptions)toCpp {
  return parts_->record;
}
- (uint32_t)toInt {
  return parts_->record.optionset;
}

- (BOOL)hasQuality:(int)quality {
  return parts_->record.hasQuality(static_cast<VideoQuality>(quality));
}
- (int)getRatio {
  return int(parts_->record.getRatio());
}
- (void)setRatio:(int)ratio {
  parts_->record.setRatio(static_cast<VideoRatio>(ratio));
}

- (NSInteger)setStreamOptionsWithQuality:(int)stream quality:(int)quality codec:(int)codec {
  return parts_->record.setStreamOptions(static_cast<StreamType>(stream), static_cast<VideoQuality>(quality),
                                         static_cast<VideoCodec>(codec));
}
- (NSInteger)setStreamOptionsWithCapability:(int)stream capability:(WYLCameraCapability*)capability codec:(int)codec {
  return parts_->record.setStreamOptions(static_cast<StreamType>(stream),
                                         capability ? [capability toCpp] : CameraCapability{},
                                         static_cast<VideoCodec>(codec));
}
- (WYLCameraCapability*)getStreamCapability:(int)stream {
  return values::toObjC<WYLCameraCapability>(parts_->record.getStreamCapability(static_cast<StreamType>(stream)));
}
- (int)getStreamQuality:(int)stream {
  return int(parts_->record.getStreamQuality(static_cast<StreamType>(stream)));
}
- (int)getStreamCodec:(int)stream {
  return int(parts_->record.getStreamCodec(static_cast<StreamType>(stream)));
}

@end

@implementation WYLAudioParams

@synthesize channel = channel_, sampleRate = sampleRate_, bitrate = bitrate_;

- (void)copy:(values::Copier)copy record:(AudioParams&)record {
  copy(channel_, record.channel);
  copy(sampleRate_, record.sampleRate);
  copy(bitrate_, record.bitrate);
}

- (instancetype)initWithChannel:(uint64_t)channel sampleRate:(uint64_t)sampleRate bitrate:(uint64_t)bitrate {
  self = [super init];
  if (!self) return nil;
  channel_ = channel;
  sampleRate_ = sampleRate;
  bitrate_ = bitrate;
  return self;
}

- (instancetype)initWithNative:(const AudioParams*)params {
  self = [super init];
  AudioParams record = *params;
  if (self) [self copy:values::Copier::toObject record:record];
  return self;
}

- (AudioParams)toCpp {
  AudioParams record;
  [self copy:values::Copier::toRecord record:record];
  return record;
}

- (BOOL)isEqual:(id)other {
  if (![other isKindOfClass:[WYLAudioParams class]]) return NO;
  WYLAudioParams* const params = other;
  return channel_ == params.channel && sampleRate_ == params.sampleRate && bitrate_ == params.bitrate;
}
- (NSUInteger)hash {
  return (channel_ * 31 + sampleRate_) * 31 + bitrate_;
}

@end
