#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_CONNECTIONSINKS_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_CONNECTIONSINKS_H_

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"

/// Whom a stream session tells what became of its media, on "SDKThread".
///
/// Results belong to calls: each call that was accepted has one, 0 for a success. Events belong to changes: each change
/// has one, whoever has caused it, this client or another, and however many calls there were. The results of a change
/// come first, then its event. There is no event for the end of what was never told to have begun.
namespace rtcimp {

enum class StreamState { none = 0, connecting = 1, connected = 2, failed = 3, disconnected = 4, closed = 5 };

class ConnectionSink {
 public:
  virtual void onStateChange(const std::string& userId, StreamState state) = 0;

 protected:
  ~ConnectionSink() = default;
};

class ConnectionAudioSink {
 public:
  virtual void onPublishAudio(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onUnpublishAudio(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onSubscriptionAudio(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onUnSubscriptionAudio(int result, const std::string& userId, const std::string& deviceId) = 0;
  /// Events, in spite of their names also of the own microphone.
  virtual void onRemoteMicrophonePublished(const std::string& userId, const std::string& deviceId) = 0;
  virtual void onRemoteMicrophoneUnpublished(const std::string& userId, const std::string& deviceId) = 0;
  /// Levels from 0 to 10.
  virtual void onAudioLevelMonitorNotify(const std::vector<std::pair<MediaId, int>>& levels) = 0;
  /// How much of the watched participant's sound has arrived.
  virtual void OnTTSPlayStats(uint32_t /*milliseconds*/) {}

 protected:
  ~ConnectionAudioSink() = default;
};

class ConnectionVideoSink {
 public:
  virtual void onPublishVideoResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onUnpublishVideoResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onSubscriptionVideoResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onUnSubscriptionVideoResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onPublishVideoNotify(const std::string& userId, const std::string& deviceId,
                                    const qelv::wyl::PublishVideoOptions& options) = 0;
  virtual void onUnpublishVideoNotify(const std::string& userId, const std::string& deviceId) = 0;

 protected:
  ~ConnectionVideoSink() = default;
};

class ConnectionScreenSink {
 public:
  virtual void onPublishScreenResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onUnpublishScreenResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onSubscriptionScreenResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onUnSubscriptionScreenResult(int result, const std::string& userId, const std::string& deviceId) = 0;
  virtual void onPublishScreenNotify(const std::string& userId, const std::string& deviceId,
                                     const qelv::wyl::PublishVideoOptions& options) = 0;
  virtual void onUnpublishScreenNotify(const std::string& userId, const std::string& deviceId) = 0;

 protected:
  ~ConnectionScreenSink() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_CONNECTIONSINKS_H_
