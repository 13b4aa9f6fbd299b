#ifndef WYL_MEDIAEXT_LIPSYNC_H_
#define WYL_MEDIAEXT_LIPSYNC_H_

#include <memory>
#include <optional>
#include <utility>

#include "api/call/call_factory_interface.h"
#include "call/syncable.h"
#include "video/stream_synchronization.h"

namespace rtcimp {

/// Keeps somebody's voice and lips together: what comes sooner waits for the other, but never for long. A late voice is
/// worse than a late picture.
class LipSync {
 public:
  LipSync(webrtc::Syncable& voice, webrtc::Syncable& picture) : voice_(voice), picture_(picture) {}

  /// To be called once a second.
  void update();

 private:
  using Measurements = webrtc::StreamSynchronization::Measurements;

  void wait(int voiceMs);

  webrtc::Syncable &voice_, &picture_;
  std::optional<Measurements> heard_{std::in_place}, seen_{std::in_place};
  int voiceMs_ = 0;  ///< That the voice waits; below 0, the picture does.
};

/// For `PeerConnectionFactoryDependencies::call_factory`. By itself, the media engine lets voices wait for up to 10 s,
/// and goes on when the picture has ended.
std::unique_ptr<webrtc::CallFactoryInterface> CreateLipSyncCallFactory(
    std::unique_ptr<webrtc::CallFactoryInterface> inner);

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_LIPSYNC_H_
