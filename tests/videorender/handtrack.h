/*
 * A track for tests with no camera or network behind it: a frame given to deliver() goes through
 * one broadcaster to the sinks registered on it, and the rest of the track interface answers with
 * constants.
 */
#ifndef TESTS_VIDEORENDER_HANDTRACK_H_
#define TESTS_VIDEORENDER_HANDTRACK_H_

#include <string>

#include "api/media_stream_interface.h"
#include "media/base/video_broadcaster.h"
#include "rtc_base/ref_counted_object.h"

namespace wyltest {

/// A video track that delivers what the test gives it.
class HandTrack : public webrtc::VideoTrackInterface {
 public:
  static rtc::scoped_refptr<HandTrack> Create() {
    // The RefCountedObject wrapper supplies the reference counting that the interface leaves
    // abstract, so the last scoped_refptr deletes the track.
    return rtc::scoped_refptr<HandTrack>(new rtc::RefCountedObject<HandTrack>());
  }

  void deliver(const webrtc::VideoFrame& frame) { sinks_.OnFrame(frame); }
  // True while some sink is registered, so it turns false once the last one is removed.
  bool isWatched() const { return sinks_.frame_wanted(); }

  void AddOrUpdateSink(rtc::VideoSinkInterface<webrtc::VideoFrame>* sink, const rtc::VideoSinkWants& wants) override {
    sinks_.AddOrUpdateSink(sink, wants);
  }
  void RemoveSink(rtc::VideoSinkInterface<webrtc::VideoFrame>* sink) override { sinks_.RemoveSink(sink); }

  webrtc::VideoTrackSourceInterface* GetSource() const override { return nullptr; }
  std::string kind() const override { return kVideoKind; }
  std::string id() const override { return "hand"; }
  bool enabled() const override { return true; }
  bool set_enabled(bool) override { return false; }
  TrackState state() const override { return kLive; }
  void RegisterObserver(webrtc::ObserverInterface*) override {}
  void UnregisterObserver(webrtc::ObserverInterface*) override {}

 private:
  rtc::VideoBroadcaster sinks_;
};

}  // namespace wyltest

#endif  // TESTS_VIDEORENDER_HANDTRACK_H_
