#ifndef WYL_WYLBASE_PEERCONNECTION_STREAMRESOURCE_H_
#define WYL_WYLBASE_PEERCONNECTION_STREAMRESOURCE_H_

#include <array>
#include <cstdint>
#include <string>

#include "api/peer_connection_interface.h"
#include "wyl/pdu/packet.h"
#include "wyl/videooption.h"
#include "wyl/wylbase/peerconnection/mediaid.h"
#include "wyl/wylbase/peerconnection/mediatrack.h"

namespace rtcimp {

MediaType fromPduMediaType(room_pdu::MediaType type);

/// What a stream session knows about one media. Belongs to "SDKThread".
///
/// A local media is captured by this client, which previews and publishes it. A remote one is published by another
/// user, and this client may subscribe to it.
class StreamResource {
 public:
  using StreamType = qelv::wyl::StreamType;
  enum class Location { local, remote };

  StreamResource(const MediaId& id, Location location) : mediaId(id), location_(location) {}

  bool isLocal() const { return location_ == Location::local; }
  bool isRemote() const { return location_ == Location::remote; }

  bool isPreview() const { return status_ == Status::preview; }
  bool isSubed() const { return status_ == Status::subscribed; }
  void setPreview() { status_ = Status::preview; }
  void setPubed() { status_ = Status::published; }
  void setSubed() { status_ = Status::subscribed; }
  void resetStatus() { status_ = Status::none; }

  /// Whether the room has it, from this client or from its owner.
  bool isPubed() const { return status_ == Status::published || remotePublished_; }
  void setRemotePublished(bool published) { remotePublished_ = published; }

  /// A local media stays published until the room server was told.
  bool isUnpublishing() const { return unpublishing_; }
  void setUnpublishing(bool unpublishing) { unpublishing_ = unpublishing; }

  /// What the room takes it for. Without a description that is a video.
  MediaType kind() const { return fromPduMediaType(mediaInfo.stream().type()); }

  bool hasTracks() const { return getFirstTrack() != nullptr; }
  /// The main track, or else an assist.
  rtc::scoped_refptr<webrtc::MediaStreamTrackInterface> getFirstTrack() const;
  StreamType getFirstTrackIndex() const;
  MediaTrack* getTrackByName(const std::string& name);  ///< By its id; null when there is none.

  /// Takes a received track in; its id says which stream it is.
  void SetTrack(rtc::scoped_refptr<webrtc::MediaStreamTrackInterface> track);
  void setTracksMuted(bool muted);

  /// The description of a stream as messages about it carry it; an empty one when there is no such stream.
  room_pdu::MediaStream getMediaStream(StreamType stream) const;
  room_pdu::MediaStream getMediaStreamByName(const std::string& name) const;
  /// By the names in the description, then by the ids of the tracks. An unknown name is the main stream's.
  StreamType getStreamIndexByName(const std::string& name) const;
  qelv::wyl::VideoQuality getStreamQualityByName(const std::string& name) const {
    return publishOptions.getStreamQuality(getStreamIndexByName(name));
  }

  /// What is added shares the stream `streamId`. Both do nothing without a connection. With two tracks of one id a
  /// connection makes no offers any more: what failed to be published, or is replaced, has to be removed first.
  void AddTracksToPeerConnection(webrtc::PeerConnectionInterface* connection, const std::string& streamId);
  void RemoveTracksFromPeerConnection(webrtc::PeerConnectionInterface* connection);
  /// Limits what is sent to the frame rate of its source. To be called whenever a local description was set: only then
  /// are there encodings.
  void LimitFrameRates();

  void LogState() const;

  MediaId mediaId;
  std::array<MediaTrack, 3> tracks;  ///< By `StreamType`.

  room_pdu::RoomResourceInfo mediaInfo;           ///< As the room knows it.
  qelv::wyl::PublishVideoOptions publishOptions;  ///< Its video streams.
  /// Off when the application delivers encoded frames, which nobody here can scale.
  bool changeCaptureQuality = true;

  // What is subscribed.
  uint32_t subedSsrc = 0;
  int subedQuality = static_cast<int>(qelv::wyl::VideoQuality::high);
  std::string subedStreamName;

 private:
  enum class Status { none, preview, published, subscribed };

  const Location location_;
  Status status_ = Status::none;
  bool remotePublished_ = false;
  bool unpublishing_ = false;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_STREAMRESOURCE_H_
