#ifndef WYL_OBJC_WYLSTATS_H_
#define WYL_OBJC_WYLSTATS_H_

#import <Foundation/Foundation.h>

#include "wyl/export.h"

#ifdef __cplusplus
#include "wyl/stats.h"
#endif

/// What is counted of every connection and every stream.
WYL_API
@interface WYLNetworkStats : NSObject {
 @private
  struct WYLNetworkStatsParts* parts_;
}
// Of the last second: bits a second, and how many of a hundred packets got lost, of all and of each direction.
@property(nonatomic, readonly) int64_t bps_received;
@property(nonatomic, readonly) int64_t bps_sent;
@property(nonatomic, readonly) int64_t lostpercent;
@property(nonatomic, readonly) int64_t lostpercent_received;
@property(nonatomic, readonly) int64_t lostpercent_sent;
// Since the connection or the stream began.
@property(nonatomic, readonly) int64_t bytes_received;
@property(nonatomic, readonly) int64_t bytes_sent;
@property(nonatomic, readonly) int64_t packets_lost;
@property(nonatomic, readonly) int64_t packets_received;
@property(nonatomic, readonly) int64_t packets_sent;
@property(nonatomic, readonly) int64_t rtt;  ///< To the media server and back, in milliseconds.

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::NetworkStats*)stats;
#endif
@end

/// The media connection of a room.
WYL_API
@interface WYLRoomStats : WYLNetworkStats
// Estimates, in bits a second; 0 while the connection is lost.
@property(nonatomic, readonly) int64_t available_receive_bandwidth;  ///< 0 when the media server estimates it itself.
@property(nonatomic, readonly) int64_t available_send_bandwidth;
@property(nonatomic, readonly) NSString* local_address;
@property(nonatomic, readonly) NSString* remote_address;
@property(nonatomic, readonly) NSString* transport_type;  ///< "udp" or "tcp".

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::RoomStats*)stats;
#endif
@end

/// One audio or video stream, in the one direction that it has.
WYL_API
@interface WYLMediaStats : WYLNetworkStats
@property(nonatomic, readonly) NSString* media_type;  ///< "audio" or "video".
@property(nonatomic, readonly) NSString* codec_name;
@property(nonatomic, readonly) int64_t audio_input_level;   ///< What the own microphone hears, from 0 to 32767.
@property(nonatomic, readonly) int64_t audio_output_level;  ///< What is heard of somebody else.
@property(nonatomic, readonly) int64_t frame_width;
@property(nonatomic, readonly) int64_t frame_height;
@property(nonatomic, readonly) int64_t frame_rate;

#ifdef __cplusplus
- (instancetype)initWithNative:(const qelv::wyl::MediaStats*)stats;
#endif
@end

#endif  // WYL_OBJC_WYLSTATS_H_
