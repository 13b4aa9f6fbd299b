#import "wyl/objc/wylstats.h"

#include "objc/values/copier.h"

using qelv::wyl::MediaStats;
using qelv::wyl::NetworkStats;
using qelv::wyl::RoomStats;

@implementation WYLNetworkStats

@synthesize bps_received = bps_received_, bps_sent = bps_sent_, lostpercent = lostpercent_,
            lostpercent_received = lostpercent_received_, lostpercent_sent = lostpercent_sent_,
            bytes_received = bytes_received_, bytes_sent = bytes_sent_, packets_lost = packets_lost_,
            packets_received = packets_received_, packets_sent = packets_sent_, rtt = rtt_;

- (instancetype)initWithNative:(const NetworkStats*)stats {
  self = [super init];
  if (!self) return nil;
  bps_received_ = stats->bps_received;
  bps_sent_ = stats->bps_sent;
  lostpercent_ = stats->lostpercent;
  lostpercent_received_ = stats->lostpercent_received;
  lostpercent_sent_ = stats->lostpercent_sent;
  bytes_received_ = stats->bytes_received;
  bytes_sent_ = stats->bytes_sent;
  packets_lost_ = stats->packets_lost;
  packets_received_ = stats->packets_received;
  packets_sent_ = stats->packets_sent;
  rtt_ = stats->rtt;
  return self;
}

@end

@implementation WYLRoomStats

@synthesize available_receive_bandwidth = available_receive_bandwidth_,
            available_send_bandwidth = available_send_bandwidth_, local_address = local_address_,
            remote_address = remote_address_, transport_type = transport_type_;

- (instancetype)initWithNative:(const RoomStats*)stats {
  self = [super initWithNative:stats];
  if (!self) return nil;
  available_receive_bandwidth_ = stats->available_receive_bandwidth;
  available_send_bandwidth_ = stats->available_send_bandwidth;
  local_address_ = [values::toObjC(stats->local_address) retain];
  remote_address_ = [values::toObjC(stats->remote_address) retain];
  transport_type_ = [values::toObjC(stats->transport_type) retain];
  return self;
}

- (void)dealloc {
  for (NSString* const text : {local_address_, remote_address_, transport_type_}) [text release];
  [super dealloc];
}

@end

@implementation WYLMediaStats

@synthesize media_type = media_type_, codec_name = codec_name_, audio_input_level = audio_input_level_,
            audio_output_level = audio_output_level_, frame_width = frame_width_, frame_height = frame_height_,
            frame_rate = frame_rate_;

- (instancetype)initWithNative:(const MediaStats*)stats {
  self = [super initWithNative:stats];
  if (!self) return nil;
  media_type_ = [values::toObjC(stats->media_type) retain];
  codec_name_ = [values::toObjC(stats->codec_name) retain];
  audio_input_level_ = stats->audio_input_level;
  audio_output_level_ = stats->audio_output_level;
  frame_width_ = stats->frame_width;
  frame_height_ = stats->frame_height;
  frame_rate_ = stats->frame_rate;
  return self;
}

- (void)dealloc {
  [media_type_ release];
  [codec_name_ release];
  [super dealloc];
}

@end
