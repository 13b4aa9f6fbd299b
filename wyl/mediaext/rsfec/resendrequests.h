#ifndef WYL_MEDIAEXT_RSFEC_RESENDREQUESTS_H_
#define WYL_MEDIAEXT_RSFEC_RESENDREQUESTS_H_

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "api/call/transport.h"
#include "api/task_queue/pending_task_safety_flag.h"
#include "api/task_queue/task_queue_base.h"

namespace rtcimp {

/// What parity does about a packet that did not come by itself.
enum class Repair {
  done,
  possible,
  failed,  ///< There is parity, but for this packet it is too little, or too slow.
  none     ///< There is no parity.
};

/// Stands between a received video stream and the network. Requests to send packets again wait there while parity may
/// still rebuild them: at heavy loss they would cost more than the parity itself. While there is parity they go out
/// twice, since they get lost as well. When they stay in vain for too long, a new key frame is the faster way.
///
/// Belongs to the thread on which it is made, as the stream does.
class ResendRequests : public webrtc::Transport {
 public:
  /// What they have to know of the stream, and can ask of it.
  struct Stream {
    std::function<Repair(uint16_t number)> repairOf;
    std::function<uint16_t(uint16_t number)> toSender;  ///< The number under which the sender knows a packet.
    std::function<int64_t()> roundTripMs;
    std::function<void()> askForKeyFrame;
    std::function<int()> keyFrames;  ///< That have come.
  };
  ResendRequests(webrtc::Transport* network, Stream stream) : network_(network), stream_(std::move(stream)) {}

  bool SendRtp(const uint8_t* packet, size_t length, const webrtc::PacketOptions& options) override {
    return network_->SendRtp(packet, length, options);
  }
  bool SendRtcp(const uint8_t* packet, size_t length) override;

 private:
  static constexpr int64_t kPatienceMs = 400;  ///< The media engine itself waits for three seconds.
  static constexpr int64_t kMostPatienceMs = 800;

  struct Request {
    int64_t firstMs = 0;
    int64_t sinceMs = 0;
    std::optional<int64_t> sentMs;
    bool isWaiting = false;
  };

  void ask(uint16_t number, int64_t nowMs);
  void giveUpIfInVain(int64_t nowMs);
  void askForKeyFrame(int seen, int64_t waitMs);
  bool isDue(uint16_t number, const Request& request, int64_t nowMs) const;
  void sendDue();
  void checkLater();

  webrtc::Transport* const network_;
  const Stream stream_;
  uint32_t senderSsrc_ = 0;
  uint32_t mediaSsrc_ = 0;
  std::map<uint16_t, Request> requests_;
  bool isChecking_ = false;
  int64_t patienceMs_ = kPatienceMs;  ///< Grows while key frames get lost as well: they are large.
  int64_t gaveUpAtMs_ = 0;
  bool isKeyFrameDue_ = false;
  webrtc::ScopedTaskSafety safety_;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_RSFEC_RESENDREQUESTS_H_
