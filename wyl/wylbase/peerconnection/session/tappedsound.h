#ifndef WYL_WYLBASE_PEERCONNECTION_SESSION_TAPPEDSOUND_H_
#define WYL_WYLBASE_PEERCONNECTION_SESSION_TAPPEDSOUND_H_

#include <memory>
#include <string>
#include <vector>

#include "wyl/wylbase/peerconnection/mixer/audiomixer.h"
#include "wyl/wylbase/peerconnection/session/streamresourcemanager.h"
#include "wyl/wylbase/peerconnection/streams/audiocallbacks.h"

namespace rtcimp {

/// Connects those who want a room's sound with the tracks that there are at the moment.
class TappedSound final : public AudioCallbacks {
 public:
  explicit TappedSound(const StreamResourceManager& resources);
  ~TappedSound();

  int RegisterAudioCallback(const std::string& userId, const Sink& sink) override;
  void UnregisterAudioCallback(const Sink& sink) override;
  void startMixerAudioFrameCallback(const Sink& sink, const Choice& choice) override;
  void stopMixerAudioFrameCallback(const Sink& sink) override;

  /// For the session: a microphone has come, gone, or was muted.
  void update();

 private:
  using Resource = StreamResourceManager::Resource;
  class Tap;
  struct Voice {
    std::string userId;
    Sink sink;
    std::unique_ptr<Tap> tap;  // Null while it is not there.
  };
  struct Mix {
    Sink sink;
    Choice choice;
    std::unique_ptr<AudioMixer> mixer;
    std::vector<std::unique_ptr<Tap>> taps;  // Of every chosen microphone.
  };

  static void updateVoice(Voice& voice, const std::vector<Resource>& microphones);
  static void updateMix(Mix& mix, const std::vector<Resource>& microphones);

  const StreamResourceManager& resources_;
  std::vector<Voice> voices_;
  std::vector<Mix> mixes_;
};

}  // namespace rtcimp

#endif  // WYL_WYLBASE_PEERCONNECTION_SESSION_TAPPEDSOUND_H_
