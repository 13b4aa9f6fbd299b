#ifndef WYL_WYLBASE_PEERCONNECTION_STATISTICS_MEDIAREPORT_H_
#define WYL_WYLBASE_PEERCONNECTION_STATISTICS_MEDIAREPORT_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/stats.h"
#include "wyl/wylbase/peerconnection/statistics/enginestatistics.h"

/// The media engine's numbers as applications know them. They have no rates yet.
namespace rtcimp {

struct StreamReport {
  std::string trackId;
  int64_t ssrc = 0;
  bool isSent = false;
  qelv::wyl::MediaStats stats;
};

struct ConnectionReport {
  bool isConnected = false;
  qelv::wyl::RoomStats stats;  ///< Without packets that were received or got lost: those are counted for streams only.
  std::vector<StreamReport> streams;
};

/// Waits for "rtc signaling_thread".
ConnectionReport reportOf(webrtc::PeerConnectionInterface& connection);

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STATISTICS_MEDIAREPORT_H_
