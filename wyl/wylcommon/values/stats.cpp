/*
 * Resets statistics to their defaults and writes them as short texts. Room and media statistics
 * contain the network ones, so their texts end with what the `NetworkStats` version of `toString`
 * makes. The text is formatted into an array on the stack and returned as a string copied from it.
 */
#include "wyl/stats.h"

#include <cinttypes>

#include "wyl/wylcommon/text/format.h"

namespace qelv::wyl {

// A fresh object replaces the whole old one, so a field added later is reset too, without a change
// here.
void NetworkStats::reset() { *this = NetworkStats(); }
void RoomStats::reset() { *this = RoomStats(); }
void MediaStats::reset() { *this = MediaStats(); }

std::string toString(const NetworkStats& stats) {
  char text[256];
  rtcimp::SafeSnprintf(text, sizeof(text),
                       " net[ bps:%d %d %d %d %d  bytes:%" PRId64 " %" PRId64 " pkt:%" PRId64 " %" PRId64 " %" PRId64
                       " %" PRId64 " %" PRId64 " ]",
                       stats.bps_received, stats.bps_sent, stats.lostpercent, stats.lostpercent_received,
                       stats.lostpercent_sent, stats.bytes_received, stats.bytes_sent, stats.packets_received,
                       stats.packets_sent, stats.packets_lost, stats.packets_lost_received, stats.packets_lost_sent);
  return text;
}

std::string toString(const RoomStats& stats) {
  char text[512];
  // The cast below picks the `NetworkStats` version. Without it the call would choose this very
  // function again and never end.
  rtcimp::SafeSnprintf(text, sizeof(text), " room [ %s %s -> %s bps:%d %d ] %s", stats.transport_type.c_str(),
                       stats.local_address.c_str(), stats.remote_address.c_str(), stats.available_receive_bandwidth,
                       stats.available_send_bandwidth, toString(static_cast<const NetworkStats&>(stats)).c_str());
  return text;
}

std::string toString(const MediaStats& stats) {
  const std::string net = toString(static_cast<const NetworkStats&>(stats));
  const char* const codec = stats.codec_name.c_str();
  char text[512];
  if (stats.media_type == "audio") {
    rtcimp::SafeSnprintf(text, sizeof(text), " audio[ %s lev:%d %d ] %s", codec, stats.audio_input_level,
                         stats.audio_output_level, net.c_str());
  } else if (stats.media_type == "video") {
    rtcimp::SafeSnprintf(text, sizeof(text), " video[ %s dsp:%dx%d %d] %s", codec, stats.frame_width,
                         stats.frame_height, stats.frame_rate, net.c_str());
  } else {
    // A type other than "audio" or "video", also an empty one, gets the fields of both kinds.
    rtcimp::SafeSnprintf(text, sizeof(text), " media[ %s a-%d %d v-%dx%d %d] %s", codec, stats.audio_input_level,
                         stats.audio_output_level, stats.frame_width, stats.frame_height, stats.frame_rate,
                         net.c_str());
  }
  return text;
}

}  // namespace qelv::wyl
