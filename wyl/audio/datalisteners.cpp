// The calls of `AudioImp` that deliver sound as samples. A listener that is taken away ends on the thread of the
// caller, who may wait for it.
#include <algorithm>
#include <iterator>
#include <utility>

#include "wyl/audio/audioimp.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/module/inputcheck.h"

namespace rtcimp {

using qelv::wyl::IAudioDataListener;

namespace {

constexpr unsigned kVoiceRates[] = {8000, 16000, 44100, 48000};
constexpr unsigned kMixRates[] = {16000, 44100, 48000};

bool isOneOf(const auto& rates, unsigned rate) { return std::ranges::find(rates, rate) != std::end(rates); }

}  // namespace

AudioImp::DataListener AudioImp::makeDataListener(const std::string& userId, IAudioDataListener* listener,
                                                  unsigned sampleRate, bool isStereo) const {
  const AudioDataListenerProxy::Format format = {static_cast<int>(sampleRate), isStereo ? 2U : 1U};
  return std::make_shared<AudioDataListenerProxy>(userId, format, listener, getWorkThread(), getSignalThread());
}

int AudioImp::registerPCMDataListener(const std::string& userId, IAudioDataListener* listener, unsigned sampleRate,
                                      unsigned channels) {
  DataListener former;
  const int result = inWorkingRoom([&]() -> int {
    WYL_RETURN_IF_FAILED(InputPointArgValid(listener));
    if (!isOneOf(kVoiceRates, sampleRate)) return WYL_Failture;
    if (mediaOf(userId).deviceId.empty()) return WYL_Error_Not_Found;
    const DataListener next = makeDataListener(userId, listener, sampleRate, /*isStereo=*/channels != 1);
    if (int result = room_.streams().audioCallbacks().RegisterAudioCallback(userId, next)) return result;
    former = takeVoiceListener(userId);
    voiceListeners_[userId] = next;
    return WYL_Success;
  });
  if (former) former->close();
  return result;
}

int AudioImp::unregisterPCMDataListener(const std::string& userId) {
  const DataListener former = onWorkThread([&] { return takeVoiceListener(userId); });
  if (former) former->close();
  return WYL_Success;
}

AudioImp::DataListener AudioImp::takeVoiceListener(const std::string& userId) {
  auto entry = voiceListeners_.extract(userId);
  if (entry.empty()) return nullptr;
  room_.streams().audioCallbacks().UnregisterAudioCallback(entry.mapped());
  return std::move(entry.mapped());
}

int AudioImp::setMixerDataListener(IAudioDataListener* listener, unsigned sampleRate, unsigned channels) {
  if (!isOneOf(kMixRates, sampleRate)) return WYL_Error_Invalid_Arg;
  MixListener former;
  if (!listener) {
    former = onWorkThread([this] { return replaceMixListener({}); });
    if (!former.listener) return WYL_Error_Wrong_Status;
    former.listener->close();
    return WYL_Success;
  }
  const int result = inWorkingRoom([&]() -> int {
    MixListener next;
    next.pieces = std::make_unique<DataCb2Listener>(listener, room_.option<bool>(qelv::wyl::ro_buffered_mixer));
    next.listener = makeDataListener(qelv::wyl::WYL_userId_allUser, next.pieces.get(), sampleRate,
                                     /*isStereo=*/channels == 2);
    former = replaceMixListener(std::move(next));
    return WYL_Success;
  });
  if (former.listener) former.listener->close();
  return result;
}

AudioImp::MixListener AudioImp::replaceMixListener(MixListener next) {
  AudioCallbacks& callbacks = room_.streams().audioCallbacks();
  if (next.listener) callbacks.startMixerAudioFrameCallback(next.listener, AudioCallbacks::everybody);
  if (mixListener_.listener) callbacks.stopMixerAudioFrameCallback(mixListener_.listener);
  return std::exchange(mixListener_, std::move(next));
}

void AudioImp::close() {
  RoomModuleInternal::close();
  std::vector<DataListener> all;
  const MixListener mix = onWorkThread([&] {
    while (!voiceListeners_.empty()) all.push_back(takeVoiceListener(voiceListeners_.begin()->first));
    return replaceMixListener({});
  });
  if (mix.listener) mix.listener->close();
  for (const DataListener& voice : all) voice->close();
}

}  // namespace rtcimp
