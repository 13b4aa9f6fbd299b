#ifndef WYL_IAUDIODATALISTENER_H_
#define WYL_IAUDIODATALISTENER_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"
#include "wyl/user.h"

namespace qelv::wyl {

/// The user id under which everybody's sound together is delivered.
using qelv::WYL_userId_allUser;

/// Receives sound as samples: see `IMAudio::registerPCMDataListener` and `setMixerDataListener`.
class WYL_API IAudioDataListener {
 public:
  virtual ~IAudioDataListener() = default;

  /// Called on "SignalThread", one call at a time, a hundred times a second or less. May call the kit; must not block:
  /// who is a second late loses sound.
  ///
  /// `data` holds `len` bytes of signed 16-bit samples, left and right in turn, and is gone after the call. `pts` only
  /// tells how far two calls are apart: in milliseconds for one voice, in nanoseconds for everybody together.
  virtual void onAudioData(const std::string& userId, uint64_t pts, int sampleRate, int channels, const uint8_t* data,
                           unsigned len) = 0;
};

}  // namespace qelv::wyl

#endif  // WYL_IAUDIODATALISTENER_H_
