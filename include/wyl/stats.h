#ifndef WYL_STATS_H_
#define WYL_STATS_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"

namespace qelv::wyl {

/// What is counted of every connection and every stream. `reset` makes a record as new.
class WYL_API NetworkStats {
 public:
  virtual ~NetworkStats() = default;
  virtual void reset();

  // Of the last second: bits a second, and how many of a hundred packets got lost, of all and of each direction.
  int32_t bps_received = 0;
  int32_t bps_sent = 0;
  int32_t lostpercent = 0;
  int32_t lostpercent_received = 0;  ///< Also what others have lost on their way to the media server.
  int32_t lostpercent_sent = 0;

  // Since the connection or the stream began. Lost video packets that were sent again in time do not count as lost.
  int64_t bytes_received = 0;
  int64_t bytes_sent = 0;
  int64_t packets_lost = 0;
  int64_t packets_lost_received = 0;
  int64_t packets_lost_sent = 0;
  int64_t packets_received = 0;
  int64_t packets_sent = 0;

  int64_t rtt = 0;  ///< To the media server and back, in milliseconds.
};

/// The media connection of a room.
class WYL_API RoomStats : public NetworkStats {
 public:
  void reset() override;

  // Estimates, in bits a second; 0 while the connection is lost.
  int32_t available_receive_bandwidth = 0;  ///< 0 when the media server estimates it itself.
  int32_t available_send_bandwidth = 0;     ///< Not tried out beyond what the own pictures can use.
  std::string local_address;
  std::string remote_address;
  std::string transport_type;  ///< "udp" or "tcp".
};

/// One audio or video stream, in the one direction that it has.
class WYL_API MediaStats : public NetworkStats {
 public:
  void reset() override;

  std::string media_type;  ///< "audio" or "video".
  std::string codec_name;
  int32_t audio_input_level = 0;   ///< What the own microphone hears, muted or not, from 0 to 32767.
  int32_t audio_output_level = 0;  ///< What is heard of somebody else.
  int32_t frame_width = 0;
  int32_t frame_height = 0;
  int32_t frame_rate = 0;
};

WYL_API std::string toString(const NetworkStats& stats);  ///< For logs: numbers without names, and no `rtt`.
WYL_API std::string toString(const RoomStats& stats);
WYL_API std::string toString(const MediaStats& stats);

}  // namespace qelv::wyl

#endif  // WYL_STATS_H_
