#ifndef WYL_WYLBASE_PEERCONNECTION_STATISTICS_STATISTICSAMPLES_H_
#define WYL_WYLBASE_PEERCONNECTION_STATISTICS_STATISTICSAMPLES_H_

#include <cstdint>
#include <string>

#include "wyl/pdu/statistic.pb.h"
#include "wyl/wylbase/peerconnection/statistics/enginestatistics.h"

/// The media engine's numbers as the service wants them.
namespace rtcimp {

statistic_pdu::StatisticMediaInfo sampleOfConnection(const EngineStatistics& statistics);

struct StreamSample {
  std::string trackId;
  int64_t ssrc = 0;
  statistic_pdu::StatisticMediaInfo info;  ///< Not yet with the device and a number.
};
StreamSample sampleOfStream(const webrtc::StatsReport& stream);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STATISTICS_STATISTICSAMPLES_H_
