/*
 * Converts each piece of sound on the thread that brings it, copies the samples and posts them
 * with the time, so that a slow listener does not hold up that thread. A count shared with the
 * posted calls limits how many can wait.
 */
#include "wyl/audio/audiodatalistenerproxy.h"

#include <cstdint>
#include <utility>
#include <vector>

#include "audio/remix_resample.h"
#include "rtc_base/time_utils.h"
#include "wyl/wylcommon/module/counted.h"

namespace rtcimp {
namespace {

/// These are a second of sound. When a listener is later than that, what comes meanwhile is lost.
constexpr int kMostPosted = 100;

}  // namespace

AudioDataListenerProxy::AudioDataListenerProxy(std::string userId, const Format& format,
                                               qelv::wyl::IAudioDataListener* listener, rtc::Thread* workThread,
                                               rtc::Thread* signalThread)
    : ModuleWithListener(workThread, signalThread), userId_(std::move(userId)) {
  // `RemixAndResample` reads the wanted rate and channels from the frame, so they must be there
  // before the first sound.
  frame_.sample_rate_hz_ = format.sampleRate;
  frame_.num_channels_ = format.channels;
  replaceListener(listener);
}

void AudioDataListenerProxy::OnData(const void* samples, int /*bitsPerSample*/, int sampleRate, size_t channels,
                                    size_t samplesPerChannel) {
  // Comes before the conversion, so that lost sound costs no work.
  if (*posted_ >= kMostPosted) return;
  webrtc::voe::RemixAndResample(static_cast<const int16_t*>(samples), samplesPerChannel, channels, sampleRate,
                                &resampler_, &frame_);
  // The next call writes over `frame_`, perhaps before this sound is delivered, so the samples are
  // copied into the posted call.
  const int16_t* const first = frame_.data();
  notify([userId = userId_, pts = static_cast<uint64_t>(rtc::TimeMillis()), rate = frame_.sample_rate_hz_,
          channels = static_cast<int>(frame_.num_channels_),
          data = std::vector<int16_t>(first, first + frame_.samples_per_channel_ * frame_.num_channels_),
          counted = Counted(posted_)](qelv::wyl::IAudioDataListener& listener) {
    // The length is in bytes: 480 samples on 2 channels are 960 values, so 1920.
    listener.onAudioData(userId, pts, rate, channels, reinterpret_cast<const uint8_t*>(data.data()),
                         static_cast<unsigned>(data.size() * sizeof(int16_t)));
  });
}

}  // namespace rtcimp
