#include "wyl/mediarecorder/mediarecorder.h"

#include <utility>

namespace rtcimp {
namespace {

constexpr AudioDataListenerProxy::Format kFormat = {.sampleRate = 16000, .channels = 1};
constexpr uint64_t kNanosecondsPerMillisecond = 1'000'000;

}  // namespace

MediaRecorder::MediaRecorder(std::string id, StreamOut* streamOut, bool continueDecode, rtc::Thread* workThread,
                             rtc::Thread* signalThread)
    : id_(std::move(id)),
      streamOut_(streamOut),
      continueDecode_(continueDecode),
      pictures_(std::make_shared<EncodedFrameProxy>(this, workThread, signalThread)),
      sound_(std::make_shared<AudioDataListenerProxy>(id_, kFormat, this, workThread, signalThread)) {}

void MediaRecorder::selectVideo(Streams& streams, const MediaId& video) {
  if (video_.isSameMedia(video)) return;
  streams.encodedVideo().UnregisterVideoEncodedCallback(pictures_);
  pictures_->beginAnew();
  video_ = video;
  streams.encodedVideo().RegisterVideoEncodedCallback(video, pictures_, continueDecode_);
}

void MediaRecorder::selectAudio(Streams& streams, const std::string& userId) {
  if (hasAllAudio_ || !voices_.insert(userId).second) return;
  streams.audioCallbacks().startMixerAudioFrameCallback(
      sound_, [voices = voices_](const std::string& speaker, bool /*isOwn*/) { return voices.contains(speaker); });
}

void MediaRecorder::selectAllAudio(Streams& streams, const AudioCallbacks::Choice& choice) {
  hasAllAudio_ = true;
  streams.audioCallbacks().startMixerAudioFrameCallback(sound_, choice);
}

void MediaRecorder::detach(Streams& streams) {
  streams.encodedVideo().UnregisterVideoEncodedCallback(pictures_);
  streams.audioCallbacks().stopMixerAudioFrameCallback(sound_);
}

void MediaRecorder::close() {
  pictures_->close();
  sound_->close();
}

// Whoever is called may end the recording: nothing of it is touched afterwards.

void MediaRecorder::onEncodedFrame(qelv::wyl::VideoCodec /*codec*/, uint32_t timestamp, bool isKeyFrame, uint32_t width,
                                   uint32_t height, const uint8_t* data, int length) {
  streamOut_->onVideoFrame(std::string(id_), timestamp, static_cast<int>(width), static_cast<int>(height), isKeyFrame,
                           data, length);
}

void MediaRecorder::onAudioData(const std::string& recorderId, uint64_t milliseconds, int sampleRate, int channels,
                                const uint8_t* data, unsigned length) {
  streamOut_->onAudioFrame(recorderId, milliseconds * kNanosecondsPerMillisecond, sampleRate, channels, data, length);
}

}  // namespace rtcimp
