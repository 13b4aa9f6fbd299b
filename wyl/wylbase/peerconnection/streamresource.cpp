/*
 * Keeps the tracks of one media in slots by stream type, next to the room's description of the
 * same streams, and takes them to a peer connection and back. A received track finds its slot
 * through its id, which is looked up in the description first and in the filled slots after that.
 * Adding the tracks leaves a sender in each slot where it succeeded. Limiting the frame rate and
 * removing work on these senders and pass over slots without one.
 */
#include "wyl/wylbase/peerconnection/streamresource.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "wyl/log/log.h"

namespace rtcimp {
namespace {

constexpr uint32_t kSdpVersion = 3;

/// By `StreamType`.
constexpr const room_pdu::MediaStream& (room_pdu::RoomResourceInfo::*kStreams[])() const = {
    &room_pdu::RoomResourceInfo::stream, &room_pdu::RoomResourceInfo::stream_assist1,
    &room_pdu::RoomResourceInfo::stream_assist2};

// Takes a copy, so that the version is set in what is sent and `mediaInfo` stays as the room gave
// it.
room_pdu::MediaStream forMessages(room_pdu::MediaStream stream) {
  stream.set_sdp_version(kSdpVersion);
  return stream;
}

}  // namespace

MediaType fromPduMediaType(room_pdu::MediaType type) {
  switch (type) {
    case room_pdu::video:
      return MediaType::video;
    case room_pdu::audio:
      return MediaType::audio;
    case room_pdu::desktop:
      return MediaType::screen;
  }
  // Reached by values outside the three cases, which an enum from a message may have.
  return MediaType::unknown;
}

StreamResource::StreamType StreamResource::getFirstTrackIndex() const {
  const auto first = std::find_if(tracks.begin(), tracks.end(), [](const MediaTrack& track) { return bool(track); });
  // The main stream is also the answer when no slot is filled, so the index alone does not tell
  // whether there is a track.
  return first == tracks.end() ? StreamType::main : static_cast<StreamType>(first - tracks.begin());
}

rtc::scoped_refptr<webrtc::MediaStreamTrackInterface> StreamResource::getFirstTrack() const {
  // With no slot filled this reads the main slot, and `hasTracks` relies on finding null there.
  return tracks[static_cast<size_t>(getFirstTrackIndex())].track;
}

MediaTrack* StreamResource::getTrackByName(const std::string& name) {
  const auto found = std::find_if(tracks.begin(), tracks.end(),
                                  [&name](const MediaTrack& track) { return track && track.track->id() == name; });
  // Points into `tracks`, so the caller can change the slot itself; unsubscribing clears the track
  // this way. The pointer must not outlive the resource.
  return found == tracks.end() ? nullptr : &*found;
}

void StreamResource::SetTrack(rtc::scoped_refptr<webrtc::MediaStreamTrackInterface> track) {
  if (!track) return;
  // The slot has to be known before the track is moved away below. If the description names its
  // streams "a", "b" and "c", a track with the id "b" goes to slot 1. An unknown id goes to slot 0
  // and replaces the track there.
  const auto stream = static_cast<size_t>(getStreamIndexByName(track->id()));
  WYL_LOG_OF(this, INFO) << "track=" << track->id() << ",streamType=" << stream;
  tracks[stream].track = std::move(track);
}

void StreamResource::setTracksMuted(bool muted) {
  for (const MediaTrack& track : tracks) {
    // Reaches the tracks that are there now; `SetTrack` does not apply the setting to one that
    // comes later.
    if (track) track.track->set_enabled(!muted);
  }
}

room_pdu::MediaStream StreamResource::getMediaStream(StreamType stream) const {
  const auto index = static_cast<size_t>(stream);
  // A stream type beyond the table gives an empty description, which carries the version all the
  // same.
  return forMessages(index < std::size(kStreams) ? (mediaInfo.*kStreams[index])() : room_pdu::MediaStream());
}

room_pdu::MediaStream StreamResource::getMediaStreamByName(const std::string& name) const {
  for (const auto stream : kStreams) {
    if ((mediaInfo.*stream)().stream_name() == name) return forMessages((mediaInfo.*stream)());
  }
  // The name in this result is empty, by which a caller who asked for a real name can tell that
  // nothing was found.
  return forMessages({});
}

StreamResource::StreamType StreamResource::getStreamIndexByName(const std::string& name) const {
  if (name.empty()) return StreamType::main;  // And not an assist that is missing.
  for (size_t i = 0; i < std::size(kStreams); ++i) {
    if ((mediaInfo.*kStreams[i])().stream_name() == name) return static_cast<StreamType>(i);
  }
  // Finds streams that the description does not name, as long as their track is already in a slot.
  for (size_t i = 0; i < tracks.size(); ++i) {
    if (tracks[i] && tracks[i].track->id() == name) return static_cast<StreamType>(i);
  }
  return StreamType::main;
}

void StreamResource::AddTracksToPeerConnection(webrtc::PeerConnectionInterface* connection,
                                               const std::string& streamId) {
  if (!connection || streamId.empty()) return;
  for (MediaTrack& track : tracks) {
    if (!track) continue;
    auto added = connection->AddTrack(track.track, {streamId});
    if (added.ok()) {
      // The sender is what removal and the frame rate limit need later. After a failure the slot
      // keeps its track without a new sender, and the loop goes on with the next one.
      track.sender = added.MoveValue();
    } else {
      WYL_LOG_OF(this, ERROR) << "Failed to add track to PeerConnection: " << added.error().message()
                              << ",track=" << track.track->id();
    }
  }
}

void StreamResource::RemoveTracksFromPeerConnection(webrtc::PeerConnectionInterface* connection) {
  if (!connection) return;
  for (MediaTrack& track : tracks) {
    // The slot gives up its sender in the same step, so a second call finds nothing to remove. The
    // track stays and can be added again.
    if (track.sender) connection->RemoveTrackOrError(std::exchange(track.sender, nullptr));
  }
}

void StreamResource::LimitFrameRates() {
  for (const MediaTrack& track : tracks) {
    // A rate of 0 stands for no limit.
    if (!track.sender || track.maxFrameRate == 0) continue;
    webrtc::RtpParameters parameters = track.sender->GetParameters();
    const webrtc::RtpParameters before = parameters;
    for (webrtc::RtpEncodingParameters& encoding : parameters.encodings) encoding.max_framerate = track.maxFrameRate;
    // Nothing is set when each encoding has the limit already, or when there are no encodings yet.
    // This makes repeated calls cheap.
    if (parameters == before) continue;
    const webrtc::RTCError error = track.sender->SetParameters(parameters);
    if (!error.ok()) WYL_LOG_OF(this, WARNING) << "track=" << track.track->id() << ",error=" << error.message();
  }
}

void StreamResource::LogState() const {
  WYL_LOG_OF(this, INFO) << "StreamStatus:, isLocal = " << isLocal() << ", isRemote = " << isRemote()
                         << ", isPreview = " << isPreview() << ", isPubed = " << isPubed()
                         << ", isSubed = " << isSubed() << ", subedssrc=" << subedSsrc;
}

}  // namespace rtcimp
