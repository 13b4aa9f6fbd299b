#include "wyl/wylbase/peerconnection/statistics/mediareport.h"

#include <algorithm>

namespace rtcimp {
namespace {

using qelv::wyl::MediaStats;
using qelv::wyl::RoomStats;
using webrtc::StatsReport;

int32_t intOf(const StatsReport& report, StatsReport::StatsValueName name) {
  return static_cast<int32_t>(numberOf(report, name));
}

RoomStats statsOfConnection(const EngineStatistics& statistics) {
  RoomStats stats;
  if (!statistics.isConnected) return stats;
  const StatsReport& pair = *statistics.pair;
  const StatsReport* const bandwidth = statistics.bandwidth;
  if (bandwidth && flagOf(pair, StatsReport::kStatsValueNameWritable)) {  // While it is lost, nothing is available.
    stats.available_receive_bandwidth = intOf(*bandwidth, StatsReport::kStatsValueNameAvailableReceiveBandwidth);
    stats.available_send_bandwidth = intOf(*bandwidth, StatsReport::kStatsValueNameAvailableSendBandwidth);
  }
  stats.bytes_received = numberOf(pair, StatsReport::kStatsValueNameBytesReceived);
  stats.bytes_sent = numberOf(pair, StatsReport::kStatsValueNameBytesSent);
  stats.packets_sent = numberOf(pair, StatsReport::kStatsValueNamePacketsSent);
  stats.rtt = numberOf(pair, StatsReport::kStatsValueNameRtt);
  stats.local_address = textOf(pair, StatsReport::kStatsValueNameLocalAddress);
  stats.remote_address = textOf(pair, StatsReport::kStatsValueNameRemoteAddress);
  stats.transport_type = textOf(pair, StatsReport::kStatsValueNameTransportType);
  return stats;
}

StreamReport reportOfStream(const StatsReport& stream) {
  StreamReport report = {.trackId = textOf(stream, StatsReport::kStatsValueNameTrackId),
                         .ssrc = numberOf(stream, StatsReport::kStatsValueNameSsrc),
                         .isSent = isSent(stream)};
  MediaStats& stats = report.stats;
  stats.media_type = textOf(stream, StatsReport::kStatsValueNameMediaType);
  stats.codec_name = textOf(stream, StatsReport::kStatsValueNameCodecName);
  stats.bytes_received = numberOf(stream, StatsReport::kStatsValueNameBytesReceived);
  stats.bytes_sent = numberOf(stream, StatsReport::kStatsValueNameBytesSent);
  stats.packets_received = numberOf(stream, StatsReport::kStatsValueNamePacketsReceived);
  stats.packets_sent = numberOf(stream, StatsReport::kStatsValueNamePacketsSent);
  stats.packets_lost = numberOf(stream, StatsReport::kStatsValueNamePacketsLost);
  (report.isSent ? stats.packets_lost_sent : stats.packets_lost_received) = stats.packets_lost;
  stats.rtt = numberOf(stream, StatsReport::kStatsValueNameRtt);
  stats.audio_input_level = intOf(stream, StatsReport::kStatsValueNameAudioInputLevel);
  stats.audio_output_level = intOf(stream, StatsReport::kStatsValueNameAudioOutputLevel);

  // A stream has only those of its direction.
  const auto either = [&](auto sent, auto received) { return std::max(intOf(stream, sent), intOf(stream, received)); };
  stats.frame_width =
      either(StatsReport::kStatsValueNameFrameWidthSent, StatsReport::kStatsValueNameFrameWidthReceived);
  stats.frame_height =
      either(StatsReport::kStatsValueNameFrameHeightSent, StatsReport::kStatsValueNameFrameHeightReceived);
  stats.frame_rate = either(StatsReport::kStatsValueNameFrameRateSent, StatsReport::kStatsValueNameFrameRateReceived);
  return report;
}

}  // namespace

ConnectionReport reportOf(webrtc::PeerConnectionInterface& connection) {
  ConnectionReport report;
  readStatistics(connection, [&](const EngineStatistics& statistics) {
    report.isConnected = statistics.isConnected;
    report.stats = statsOfConnection(statistics);
    for (const StatsReport* const stream : statistics.streams) report.streams.push_back(reportOfStream(*stream));
  });
  return report;
}

}  // namespace rtcimp
