#ifndef WYL_MEDIARECORDER_MEDIARECORDER_H_
#define WYL_MEDIARECORDER_MEDIARECORDER_H_

#include <memory>
#include <set>
#include <string>

#include "wyl/audio/audiodatalistenerproxy.h"
#include "wyl/imlocalrecord.h"
#include "wyl/video/encodedframeproxy.h"
#include "wyl/wylbase/peerconnection/streams/streams.h"

namespace rtcimp {

/// One recording: hangs on the media that were chosen for it. On "SDKThread", but for `end`.
class MediaRecorder final : public qelv::wyl::IEncodedFrameListener, public qelv::wyl::IAudioDataListener {
 public:
  using StreamOut = qelv::wyl::IMLocalRecord::StreamOut;

  MediaRecorder(std::string id, StreamOut* streamOut, bool continueDecode, rtc::Thread* workThread,
                rtc::Thread* signalThread);

  void selectVideo(Streams& streams, const MediaId& video);
  void selectAudio(Streams& streams, const std::string& userId);
  void selectAllAudio(Streams& streams, const AudioCallbacks::Choice& choice);

  /// Takes it off the media.
  void detach(Streams& streams);
  /// The application's object is not called after this returns: see `AudioDataListenerProxy::close`.
  void close();

 private:
  void onEncodedFrame(qelv::wyl::VideoCodec codec, uint32_t timestamp, bool isKeyFrame, uint32_t width, uint32_t height,
                      const uint8_t* data, int length) override;
  void onAudioData(const std::string& recorderId, uint64_t milliseconds, int sampleRate, int channels,
                   const uint8_t* data, unsigned length) override;

  const std::string id_;
  StreamOut* const streamOut_;
  const bool continueDecode_;
  const std::shared_ptr<EncodedFrameProxy> pictures_;
  const std::shared_ptr<AudioDataListenerProxy> sound_;
  MediaId video_;
  std::set<std::string> voices_;
  bool hasAllAudio_ = false;
};

}  // namespace rtcimp

#endif  // WYL_MEDIARECORDER_MEDIARECORDER_H_
