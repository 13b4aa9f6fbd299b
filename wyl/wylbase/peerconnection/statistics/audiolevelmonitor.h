#ifndef WYL_WYLBASE_PEERCONNECTION_STATISTICS_AUDIOLEVELMONITOR_H_
#define WYL_WYLBASE_PEERCONNECTION_STATISTICS_AUDIOLEVELMONITOR_H_

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "api/peer_connection_interface.h"
#include "api/scoped_refptr.h"
#include "rtc_base/thread.h"
#include "wyl/thread/postedtasks.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"

namespace rtcimp {

/// Measures twice a second how loud each audio track of a connection is: the own microphone and who is heard. Belongs
/// to "SDKThread".
class AudioLevelMonitor {
 public:
  /// From 0 to 10. A muted track has level 0.
  using Levels = std::vector<std::pair<MediaId, int>>;

  /// Whose track it is; none for a track that nobody should hear of.
  using MediaOfTrack = std::function<std::optional<MediaId>(const std::string& trackId)>;

  /// `tell` hears of every measurement in which there is a track, silent ones, too.
  AudioLevelMonitor(MediaOfTrack mediaOfTrack, std::function<void(const Levels&)> tell);
  ~AudioLevelMonitor();

  /// The connection of today; null when there is none, which must be said before a connection is closed for good. What
  /// was switched on stays on.
  void setConnection(rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection);

  /// Off at first. Works without a connection, too: measuring begins with the next one.
  void audioMonitor(bool on);

 private:
  class Answer;

  void start();
  void ask();
  void lookLater();
  void look();
  Levels levelsFrom(const webrtc::RTCStatsReport& report) const;

  const MediaOfTrack mediaOfTrack_;
  const std::function<void(const Levels&)> tell_;

  rtc::scoped_refptr<webrtc::PeerConnectionInterface> connection_;
  rtc::scoped_refptr<Answer> answer_;  // To the last question.
  bool isOn_ = false;
  PostedTasks tasks_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STATISTICS_AUDIOLEVELMONITOR_H_
