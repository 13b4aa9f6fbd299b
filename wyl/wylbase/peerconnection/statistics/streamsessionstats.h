#ifndef WYL_WYLBASE_PEERCONNECTION_STATISTICS_STREAMSESSIONSTATS_H_
#define WYL_WYLBASE_PEERCONNECTION_STATISTICS_STREAMSESSIONSTATS_H_

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "api/peer_connection_interface.h"
#include "api/scoped_refptr.h"
#include "wyl/pdu/statistic.pb.h"
#include "wyl/stats.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/peerconnection/statistics/calcnetworkstats.h"
#include "wyl/wylbase/peerconnection/statistics/mediareport.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"

namespace rtcimp {

/// Measures a media connection: once a second for whoever reads its records, and whenever the service is reported to.
/// Belongs to "SDKThread", and waits there for the media engine.
class StreamSessionStats {
 public:
  /// What a track carries; none for a track that nobody should hear of.
  using StreamOfTrack = std::function<std::optional<StreamId>(const std::string& trackId)>;

  /// Hears how much sound of the watched participant has arrived, in milliseconds.
  using TellSoundTime = std::function<void(uint32_t milliseconds)>;

  StreamSessionStats(StreamOfTrack streamOfTrack, TellSoundTime tellSoundTime)
      : streamOfTrack_(std::move(streamOfTrack)), tellSoundTime_(std::move(tellSoundTime)) {}

  /// The connection of today, which counts anew; null when there is none, which must be said before a connection is
  /// closed for good. What was switched on stays on.
  void resetConnection(rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection);

  /// Records are kept while anybody reads them. Works without a connection, too: they begin with the next one.
  enum class Reader { application, log };
  void enableStats(Reader reader, bool enable);

  // Of the last second. All is empty while nobody reads, or there is no such stream.

  const qelv::wyl::RoomStats& getRoomStats() const { return room_.stats; }
  /// Of a camera, screen or microphone by its id. The sound of a participant can be asked for by his id, too.
  qelv::wyl::MediaStats getMediaStats(const std::string& id, qelv::wyl::StreamType stream) const;
  const qelv::wyl::MediaStats& getTotalAudioStats() const { return sound_.stats; }

  /// A local video goes on with another device. Who asks for the former one finds it, too.
  void switchMediaStatsId(const std::string& fromId, const std::string& toId);

  /// Adds samples of this moment: one of the connection and one of each stream. `WYL_Error_Wrong_Status` without one.
  int GetPduStatisticInfo(statistic_pdu::StatisticDataInfo& report);

  /// Watches the sound of a participant, in place of anybody else's, and tells of it every so many milliseconds. False
  /// for an interval of 0.
  bool startStaticTTS(const std::string& userId, uint32_t interval);
  /// What has arrived by now does not count the next time. With `reset`, the participant is gone: all counts anew.
  void stopStaticTTS(bool reset);

 private:
  struct Record {
    StreamId stream;
    qelv::wyl::MediaStats stats;
    CalcNetworkStats rates;
  };
  /// Over all streams, those that have ended included, so that it never goes back.
  template <typename Stats>
  struct Total {
    Stats stats;
    CalcNetworkStats rates;
    qelv::wyl::NetworkStats ended;
  };
  /// A direction and an SSRC.
  using Records = std::map<std::pair<bool, int64_t>, Record>;

  void start();
  void tick();
  void clear();

  void publish(const ConnectionReport& report, int64_t now);
  Records recordsFrom(const ConnectionReport& report, int64_t now);
  void publishRoom(const ConnectionReport& report, int64_t now);
  void publishSound(int64_t now);
  void logRecords(int64_t interval) const;
  const Record* find(const std::string& deviceId, qelv::wyl::StreamType stream) const;

  void tellSoundTime(const ConnectionReport& report);

  const StreamOfTrack streamOfTrack_;
  const TellSoundTime tellSoundTime_;

  rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection_;
  std::set<Reader> readers_;
  std::optional<int64_t> published_;  // When.
  Records records_;
  Total<qelv::wyl::RoomStats> room_;
  Total<qelv::wyl::MediaStats> sound_;
  std::pair<std::string, std::string> switched_;  // From and to.
  std::map<int64_t, int64_t> sampleNumbers_;      // The last ones, by SSRC; 0 for the connection.

  struct Heard {
    int64_t ssrc = 0;
    uint32_t packets = 0;
  };
  std::string watchedUser_;  // Nobody when it is empty.
  uint32_t watchInterval_ = 0;
  Heard heard_, uncounted_;

  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STATISTICS_STREAMSESSIONSTATS_H_
