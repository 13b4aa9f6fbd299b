#ifndef WYL_AUDIO_AUDIOEXPORTIMP_H_
#define WYL_AUDIO_AUDIOEXPORTIMP_H_

#include <memory>
#include <string>

#include "wyl/audio/audiodatalistenerproxy.h"
#include "wyl/audio/audioimp.h"
#include "wyl/iaudioexport.h"
#include "wyl/wylcommon/module/roommoduleinternal.h"

namespace rtcimp {

class AudioExportImp final : public RoomModuleInternal<qelv::wyl::IAudioExport>, public qelv::wyl::IAudioDataListener {
 public:
  AudioExportImp(RoomServices& room, const AudioImp& audio) : RoomModuleInternal(room), audio_(audio) {}

  int selectUser4Export(const std::string& userId, int sampleRate, int channels) override;
  int stopExport() override;

  void UnInit() override;

 private:
  void stop();
  void onAudioData(const std::string& userId, uint64_t milliseconds, int sampleRate, int channels, const uint8_t* data,
                   unsigned len) override;

  const AudioImp& audio_;
  std::string exportUserId_;                       // Empty when nobody is selected.
  std::shared_ptr<AudioDataListenerProxy> voice_;  // Null when that has failed.
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_AUDIOEXPORTIMP_H_
