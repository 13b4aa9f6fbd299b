#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMS_SUBSCRIPTIONS_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMS_SUBSCRIPTIONS_H_

#include <string>
#include <vector>

#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/streams/mediaid.h"

namespace rtcimp {

/// What this client receives of the others. For "SDKThread".
///
/// A call that answers 0 has exactly one result, which the sink for the kind of media hears later.
class Subscriptions {
 public:
  /// The main stream, in high quality.
  [[nodiscard]] virtual int subscribeMedia(const MediaId& media) = 0;
  [[nodiscard]] virtual int subscribeMediaStream(const MediaId& media, qelv::wyl::StreamType stream, int quality) = 0;
  [[nodiscard]] virtual int changeSubscribedVideoQuality(const MediaId& media, int quality) = 0;
  [[nodiscard]] virtual int unsubscribeMedia(const MediaId& media) = 0;

  virtual bool isSubscribed(const MediaId& media) const = 0;
  /// As in `Publications`.
  virtual bool hasMediaTask(const MediaId& media, bool toEnd) const = 0;
  virtual bool isMediaTaskRunning(const MediaId& media) const = 0;
  virtual std::vector<MediaId> getRemoteSubscribedIds(MediaType kind) const = 0;

 protected:
  ~Subscriptions() = default;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMS_SUBSCRIPTIONS_H_
