#ifndef OBJC_ROOM_SOUNDRECEIVERS_H_
#define OBJC_ROOM_SOUNDRECEIVERS_H_

#include <map>
#include <memory>
#include <string>

#include "objc/room/listening.h"
#import "wyl/objc/wylaudio.h"

namespace wylimp {

/// Who receives the sound of a room as samples: single voices, and everybody together. Each has a listener of its own.
/// The kit keeps them through all stays in the room.
class SoundReceivers final : private Listeners::Member {
 public:
  using Receiver = id<WYLAudioMixerDataDelegate>;

  SoundReceivers(std::shared_ptr<Listeners> listeners, qelv::wyl::IMAudio* native, WYLAudio* owner);
  ~SoundReceivers() override;

  // What the kit refuses changes nothing.

  int setMix(Receiver receiver, unsigned sampleRate, unsigned channels);
  Receiver mix() const;
  int setVoice(const std::string& userId, Receiver receiver, unsigned sampleRate, unsigned channels);
  int endVoice(const std::string& userId);

 private:
  class Listener;

  std::unique_ptr<Listener> listenerFor(Receiver receiver) const;
  void settle() override;
  void withdraw() override;

  const std::shared_ptr<Listeners> listeners_;
  qelv::wyl::IMAudio* native_;
  WYLAudio* const owner_;
  std::unique_ptr<Listener> mix_;
  std::map<std::string, std::unique_ptr<Listener>> voices_;
};

}  // namespace wylimp

#endif  // OBJC_ROOM_SOUNDRECEIVERS_H_
