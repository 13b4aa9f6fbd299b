#include "objc/room/soundreceivers.h"

#include <mutex>
#include <utility>

#include "objc/values/text.h"
#include "wyl/iaudiodatalistener.h"
#include "wyl/resultcode.h"

namespace wylimp {

class SoundReceivers::Listener final : public platform::Observer<WYLAudio*, Receiver>,
                                       public qelv::wyl::IAudioDataListener {
 public:
  using Observer::Observer;

  void onAudioData(const std::string& userId, uint64_t pts, int sampleRate, int channels, const uint8_t* data,
                   unsigned length) override {
    const std::lock_guard lock(isCalled_);
    tellHere(@selector(onAudioData:data:pts:sampleRate:channels:), [&](auto receiver) {
      [receiver onAudioData:values::toObjC(userId)
                       data:[NSData dataWithBytes:data length:length]  // The receiver may keep it.
                        pts:pts
                 sampleRate:static_cast<NSUInteger>(sampleRate)
                   channels:static_cast<NSUInteger>(channels)];
    });
  }

  void settle() { const std::lock_guard lock(isCalled_); }

 private:
  std::mutex isCalled_;
};

SoundReceivers::SoundReceivers(std::shared_ptr<Listeners> listeners, qelv::wyl::IMAudio* native, WYLAudio* owner)
    : listeners_(std::move(listeners)), native_(native), owner_(owner) {
  listeners_->add(this);
}

SoundReceivers::~SoundReceivers() {
  withdraw();
  listeners_->remove(this);
}

std::unique_ptr<SoundReceivers::Listener> SoundReceivers::listenerFor(Receiver receiver) const {
  if (!receiver) return nullptr;
  auto listener = std::make_unique<Listener>(owner_, listeners_->stay());
  listener->setDelegate(receiver);
  return listener;
}

int SoundReceivers::setMix(Receiver receiver, unsigned sampleRate, unsigned channels) {
  auto next = listenerFor(receiver);
  const int result = native_->setMixerDataListener(next.get(), sampleRate, channels);
  if (result == WYL_Success) mix_ = std::move(next);
  return result;
}

SoundReceivers::Receiver SoundReceivers::mix() const { return mix_ ? mix_->delegate() : nil; }

int SoundReceivers::setVoice(const std::string& userId, Receiver receiver, unsigned sampleRate, unsigned channels) {
  auto next = listenerFor(receiver);
  const int result = native_->registerPCMDataListener(userId, next.get(), sampleRate, channels);
  if (result == WYL_Success) voices_[userId] = std::move(next);
  return result;
}

int SoundReceivers::endVoice(const std::string& userId) {
  const int result = native_->unregisterPCMDataListener(userId);
  voices_.erase(userId);
  return result;
}

void SoundReceivers::settle() {
  if (mix_) mix_->settle();
  for (const auto& [userId, voice] : voices_) voice->settle();
}

void SoundReceivers::withdraw() {
  if (!native_) return;
  if (mix_) setMix(nil, 44100, 1);
  while (!voices_.empty()) endVoice(std::string(voices_.begin()->first));
  native_ = nullptr;
}

}  // namespace wylimp
