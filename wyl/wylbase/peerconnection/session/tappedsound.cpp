#include "wyl/wylbase/peerconnection/session/tappedsound.h"

#include <algorithm>
#include <utility>

#include "wyl/resultcode.h"
#include "wyl/wylbase/peerconnection/session/ownvoice.h"

namespace rtcimp {
namespace {

bool isOpenMicrophone(const StreamResource& resource) {
  if (resource.mediaId.type != MediaType::audio) return false;
  return resource.isLocal() ? resource.isSent() : resource.hasTracks();
}

}  // namespace

/// Brings the sound of a track to a sink, as long as it lives.
class TappedSound::Tap {
 public:
  Tap(const StreamResource& microphone, Sink sink)
      : sink_(std::move(sink)),
        track_(static_cast<webrtc::AudioTrackInterface*>(microphone.getFirstTrack().get())),
        ownVoice_(microphone.isLocal() ? std::make_unique<OwnVoice>(sink_.get()) : nullptr) {
    if (!ownVoice_) track_->AddSink(sink_.get());
    update();
  }
  ~Tap() {
    if (!ownVoice_) track_->RemoveSink(sink_.get());
  }

  bool isOf(const StreamResource& microphone) const { return microphone.getFirstTrack() == track_; }

  void update() {
    if (ownVoice_) ownVoice_->setMuted(!track_->enabled());
  }

 private:
  const Sink sink_;
  const rtc::scoped_refptr<webrtc::AudioTrackInterface> track_;
  const std::unique_ptr<OwnVoice> ownVoice_;
};

TappedSound::TappedSound(const StreamResourceManager& resources) : resources_(resources) {}

TappedSound::~TappedSound() = default;

int TappedSound::RegisterAudioCallback(const std::string& userId, const Sink& sink) {
  Voice voice = {.userId = userId, .sink = sink, .tap = nullptr};
  updateVoice(voice, resources_.List(isOpenMicrophone));
  if (!voice.tap && !resources_.HasOpenMicrophone(userId)) return WYL_Error_Wrong_Status;
  voices_.push_back(std::move(voice));
  return WYL_Success;
}

void TappedSound::UnregisterAudioCallback(const Sink& sink) {
  std::erase_if(voices_, [&](const Voice& voice) { return voice.sink == sink; });
}

void TappedSound::startMixerAudioFrameCallback(const Sink& sink, const Choice& choice) {
  auto mix = std::ranges::find(mixes_, sink, &Mix::sink);
  if (mix == mixes_.end()) {
    mix = mixes_.insert(mix, Mix());
    mix->sink = sink;
    mix->mixer = std::make_unique<AudioMixer>(sink);
  }
  mix->choice = choice;
  updateMix(*mix, resources_.List(isOpenMicrophone));
}

void TappedSound::stopMixerAudioFrameCallback(const Sink& sink) {
  std::erase_if(mixes_, [&](const Mix& mix) { return mix.sink == sink; });
}

void TappedSound::update() {
  if (voices_.empty() && mixes_.empty()) return;
  const std::vector<Resource> microphones = resources_.List(isOpenMicrophone);
  for (Voice& voice : voices_) updateVoice(voice, microphones);
  for (Mix& mix : mixes_) updateMix(mix, microphones);
}

void TappedSound::updateVoice(Voice& voice, const std::vector<Resource>& microphones) {
  const auto his = std::ranges::find_if(
      microphones, [&](const Resource& microphone) { return microphone->mediaId.userId == voice.userId; });
  if (his == microphones.end()) {
    voice.tap = nullptr;
  } else if (voice.tap && voice.tap->isOf(**his)) {
    voice.tap->update();
  } else {
    voice.tap = nullptr;  // Before the next one: a sink serves one thread at a time.
    voice.tap = std::make_unique<Tap>(**his, voice.sink);
  }
}

void TappedSound::updateMix(Mix& mix, const std::vector<Resource>& microphones) {
  std::vector<std::unique_ptr<Tap>> former = std::exchange(mix.taps, {});
  for (const Resource& microphone : microphones) {
    if (!mix.choice(microphone->mediaId.userId, microphone->isLocal())) continue;
    const auto tap = std::ranges::find_if(former, [&](const auto& known) { return known && known->isOf(*microphone); });
    if (tap == former.end()) {
      mix.taps.push_back(std::make_unique<Tap>(*microphone, mix.mixer->addVoice()));
    } else {
      (*tap)->update();
      mix.taps.push_back(std::move(*tap));
    }
  }
}

}  // namespace rtcimp
