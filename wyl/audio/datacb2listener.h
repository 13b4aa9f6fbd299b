#ifndef WYL_AUDIO_DATACB2LISTENER_H_
#define WYL_AUDIO_DATACB2LISTENER_H_

#include <cstdint>
#include <string>
#include <vector>

#include "wyl/iaudiodatalistener.h"

namespace rtcimp {

/// Delivers the mix in pieces that encoders take, 1024 samples of each channel, and with even time stamps in
/// nanoseconds.
class DataCb2Listener final : public qelv::wyl::IAudioDataListener {
 public:
  /// Without `isBuffered` only the time stamps change.
  DataCb2Listener(qelv::wyl::IAudioDataListener* target, bool isBuffered) : target_(target), isBuffered_(isBuffered) {}

  void onAudioData(const std::string& userId, uint64_t milliseconds, int sampleRate, int channels, const uint8_t* data,
                   unsigned len) override;

 private:
  int64_t nextTime(int64_t arrival, int sampleRate);

  qelv::wyl::IAudioDataListener* const target_;
  const bool isBuffered_;
  std::vector<uint8_t> buffer_;
  int64_t time_ = 0;  // Of the last piece; 0 before the first.
};

}  // namespace rtcimp

#endif  // WYL_AUDIO_DATACB2LISTENER_H_
