#ifndef WYL_IAUDIOEXPORT_H_
#define WYL_IAUDIOEXPORT_H_

#include <cstdint>
#include <string>

#include "wyl/export.h"
#include "wyl/imodule.h"

namespace qelv::wyl {

/// Delivers the voice of one participant of a room, or the own one, as samples. `IMAudio::registerPCMDataListener` does
/// the same for any number of them.
class WYL_API IAudioExport : public IModule {
 public:
  /// Called on "SignalThread", one call at a time. May call the kit; must not block.
  class IListener {
   public:
    virtual ~IListener() = default;

    /// As `IAudioDataListener::onAudioData`, but `timestamp` counts nanoseconds.
    virtual void onAudioStreamOut(const std::string& userId, uint64_t timestamp, int sampleRate, int channels,
                                  const uint8_t* data, uint32_t len) = 0;
  };

  static IAudioExport* getAudioExport(IRoom* room);

  /// Replaces the listener; nullptr removes it. Waits for a callback that is running, unless called from within one:
  /// the old listener is not called after this returns.
  virtual int setListener(IListener* listener) = 0;

  /// With 8000, 16000 or 44100 samples a second, in one channel or two; `WYL_Failture` for others.
  /// `WYL_Error_Not_Found` for a user without a microphone, `WYL_Error_Wrong_Status` while it is not open. After any
  /// call, whatever came of it, `stopExport` has to come before the next: `WYL_Failture`.
  ///
  /// It goes on when the microphone is closed and opened again, and through losses of the connection. It ends with the
  /// stay in the room.
  virtual int selectUser4Export(const std::string& userId, int sampleRate, int channels) = 0;
  virtual int stopExport() = 0;
};

}  // namespace qelv::wyl

#endif  // WYL_IAUDIOEXPORT_H_
