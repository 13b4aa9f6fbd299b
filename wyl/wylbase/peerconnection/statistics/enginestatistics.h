#ifndef WYL_WYLBASE_PEERCONNECTION_STATISTICS_ENGINESTATISTICS_H_
#define WYL_WYLBASE_PEERCONNECTION_STATISTICS_ENGINESTATISTICS_H_

#include <cstdint>
#include <string>
#include <vector>

#include "api/function_view.h"
#include "api/peer_connection_interface.h"
#include "api/stats_types.h"

namespace rtcimp {

/// What the media engine knows of a connection at one moment.
struct EngineStatistics {
  using Report = webrtc::StatsReport;

  int64_t timestamp = 0;              ///< Milliseconds since 1970.
  bool isConnected = false;           ///< Whether a pair of addresses is in use.
  const Report* pair = nullptr;       ///< That one, or else any other; null when there is none.
  const Report* bandwidth = nullptr;  ///< May be null.
  std::vector<const Report*> streams;
};

/// Has `read` look at the statistics while the caller waits. It runs on "rtc signaling_thread", and nothing of what it
/// gets may be used later.
void readStatistics(webrtc::PeerConnectionInterface& connection,
                    rtc::FunctionView<void(const EngineStatistics& statistics)> read);

bool isSent(const webrtc::StatsReport& stream);

// A value of a report. What is missing is 0, false or empty, and so is a negative number, which means the same.
int64_t numberOf(const webrtc::StatsReport& report, webrtc::StatsReport::StatsValueName name);
bool flagOf(const webrtc::StatsReport& report, webrtc::StatsReport::StatsValueName name);
std::string textOf(const webrtc::StatsReport& report, webrtc::StatsReport::StatsValueName name);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STATISTICS_ENGINESTATISTICS_H_
