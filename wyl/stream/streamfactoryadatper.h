#ifndef WYL_STREAM_STREAMFACTORYADATPER_H_
#define WYL_STREAM_STREAMFACTORYADATPER_H_

#include <memory>

#include "api/peer_connection_interface.h"
#include "api/scoped_refptr.h"
#include "wyl/mediaext/microphonetap.h"

namespace rtcimp {

/// The process's one factory of media connections, sources and tracks, on the kit's threads and with its sound devices.
/// From any thread that may wait for "rtc signaling_thread".
///
/// It lives until the global registry is destroyed. Everything made by it must be gone by then.
class StreamFactoryAdatper {
 public:
  using Factory = webrtc::PeerConnectionFactoryInterface;

  /// Made by the first call. Null when it could not be built.
  static rtc::scoped_refptr<Factory> Instance();

  /// A connection that finds its way through proxies, and never gives up a way that it knows. Null on failure. Without
  /// DTLS, both descriptions need a key: see describedkeys.h.
  static rtc::scoped_refptr<webrtc::PeerConnectionInterface> CreatePeerConnection(
      const webrtc::PeerConnectionInterface::RTCConfiguration& configuration, webrtc::PeerConnectionObserver* observer,
      bool useDtls = true);

  /// What the factory's microphone records. Silent with a factory that was made elsewhere.
  static std::shared_ptr<MicrophoneTap> Microphone();

  /// Uses a factory that was made elsewhere on the kit's threads, with its own codecs and devices, unless there is one
  /// already. Whoever made it lets go of it before the registry is destroyed.
  static void Register(rtc::scoped_refptr<Factory> factory);

  StreamFactoryAdatper();
  explicit StreamFactoryAdatper(rtc::scoped_refptr<Factory> factory);
  ~StreamFactoryAdatper();

 private:
  const rtc::scoped_refptr<Factory> factory_;
};

}  // namespace rtcimp

#endif  // WYL_STREAM_STREAMFACTORYADATPER_H_
