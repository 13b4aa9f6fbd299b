#import "wyl/objc/wylstats.h"

#include <memory>
#include <string>
#include <utility>

#include "objc/values/text.h"

using qelv::wyl::MediaStats;
using qelv::wyl::NetworkStats;
using qelv::wyl::RoomStats;

struct WYLNetworkStatsParts {
  const std::unique_ptr<const NetworkStats> record;
};

namespace {

int64_t toProperty(int64_t number) { return number; }
NSString* toProperty(const std::string& text) { return values::toObjC(text); }

}  // namespace

// NOLINTBEGIN(bugprone-macro-parentheses): it names a method.
/// A property that is a field of the record.
#define STATISTIC(type, Record, name)                                  \
  -(type)name {                                                        \
    return toProperty(static_cast<const Record&>([self record]).name); \
  }
// NOLINTEND(bugprone-macro-parentheses)

@implementation WYLNetworkStats

- (instancetype)initWithRecord:(std::unique_ptr<const NetworkStats>)record {
  self = [super init];
  if (self) parts_ = new WYLNetworkStatsParts{std::move(record)};
  return self;
}

- (instancetype)init {
  return [self initWithRecord:std::make_unique<NetworkStats>()];
}
- (instancetype)initWithNative:(const NetworkStats*)stats {
  return [self initWithRecord:std::make_unique<NetworkStats>(*stats)];
}

- (void)dealloc {
  delete parts_;
  [super dealloc];
}

- (const NetworkStats&)record {
  return *parts_->record;
}

STATISTIC(int64_t, NetworkStats, bps_received)
STATISTIC(int64_t, NetworkStats, bps_sent)
STATISTIC(int64_t, NetworkStats, lostpercent)
STATISTIC(int64_t, NetworkStats, lostpercent_received)
STATISTIC(int64_t, NetworkStats, lostpercent_sent)
STATISTIC(int64_t, NetworkStats, bytes_received)
STATISTIC(int64_t, NetworkStats, bytes_sent)
STATISTIC(int64_t, NetworkStats, packets_lost)
STATISTIC(int64_t, NetworkStats, packets_received)
STATISTIC(int64_t, NetworkStats, packets_sent)
STATISTIC(int64_t, NetworkStats, rtt)

@end

@implementation WYLRoomStats

- (instancetype)init {
  return [self initWithRecord:std::make_unique<RoomStats>()];
}
- (instancetype)initWithNative:(const RoomStats*)stats {
  return [self initWithRecord:std::make_unique<RoomStats>(*stats)];
}

STATISTIC(int64_t, RoomStats, available_receive_bandwidth)
STATISTIC(int64_t, RoomStats, available_send_bandwidth)
STATISTIC(NSString*, RoomStats, local_address)
STATISTIC(NSString*, RoomStats, remote_address)
STATISTIC(NSString*, RoomStats, transport_type)

@end

@implementation WYLMediaStats

- (instancetype)init {
  return [self initWithRecord:std::make_unique<MediaStats>()];
}
- (instancetype)initWithNative:(const MediaStats*)stats {
  return [self initWithRecord:std::make_unique<MediaStats>(*stats)];
}

STATISTIC(NSString*, MediaStats, media_type)
STATISTIC(NSString*, MediaStats, codec_name)
STATISTIC(int64_t, MediaStats, audio_input_level)
STATISTIC(int64_t, MediaStats, audio_output_level)
STATISTIC(int64_t, MediaStats, frame_width)
STATISTIC(int64_t, MediaStats, frame_height)
STATISTIC(int64_t, MediaStats, frame_rate)

@end
