#ifndef TESTS_SIMULATION_CALLER_H_
#define TESTS_SIMULATION_CALLER_H_

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <vector>

#include "api/transport/network_control.h"
#include "rtc_base/rate_limiter.h"
#include "system_wrappers/include/clock.h"
#include "tests/simulation/mouth.h"
#include "tests/simulation/way.h"
#include "wyl/mediaext/congestion/losscontroller.h"
#include "wyl/mediaext/congestion/picturewait.h"
#include "wyl/mediaext/rsfec/rsfeccontroller.h"

namespace wyltest {

/// What a call is made with.
enum class Side { bareEngine, kit };

/// Somebody who speaks and has a camera. What he sends, and how fast, is up to the congestion control of his side.
class Caller final : public Way::NearEnd {
 public:
  Caller(Simulation& simulation, Side side, unsigned seed);
  ~Caller();

  /// To be called once, with where everything goes.
  void begin(Way& way);
  /// The other end of the call needs one.
  void sendKeyFrame();
  /// The other end says how many of her words got lost of late, on the way to whoever gets the fewest.
  void hearOfLostWords(double share);
  /// The other end wants no more.
  void limit(webrtc::DataRate rate);
  webrtc::DataRate pace() const { return pace_; }
  /// His application feeds pictures that are encoded already: they do not follow the congestion control.
  void feed(webrtc::DataRate rate) { fed_ = rate; }

 private:
  void onReport(const Way::Report& report) override;
  void onMissing(const std::vector<int64_t>& pictureNumbers) override;

  /// Reads the rate of the encoders, where another caller may have written his meanwhile.
  webrtc::NetworkControllerInterface& control();
  bool mayMakeKeyFrame() const;
  void speak();
  void takePicture();
  webrtc::DataRate rateOfPictures();
  void protect(const Packet& picture);
  void goOn();
  void probe(const webrtc::ProbeClusterConfig& cluster);
  void send(const Packet& packet, const webrtc::PacedPacketInfo& cluster = {});
  void everySecond();
  void take(const webrtc::NetworkControlUpdate& update);

  struct Sent {
    Packet packet;
    webrtc::Timestamp at = webrtc::Timestamp::MinusInfinity();
  };

  Simulation& simulation_;
  const Side side_;
  Way* way_ = nullptr;
  std::mt19937 chance_;
  Mouth mouth_;

  rtcimp::LinkNews news_;
  const std::unique_ptr<webrtc::NetworkControllerFactoryInterface> controllers_;
  std::unique_ptr<webrtc::NetworkControllerInterface> controller_;
  webrtc::DataRate target_, pace_;
  const std::shared_ptr<rtcimp::Protection> protection_ = std::make_shared<rtcimp::Protection>();
  rtcimp::RsfecController repairs_{protection_};
  double loss_ = 0;  // These two as the congestion control says.
  webrtc::TimeDelta roundTrip_ = webrtc::TimeDelta::Zero();

  // The encoder.
  rtcimp::PictureWait wait_;
  webrtc::DataRate encoded_;
  std::optional<webrtc::DataRate> fed_;
  double tooMuch_ = 0;  // In bytes, by key frames.
  bool needsKeyFrame_ = true;
  webrtc::Timestamp keyFrameAt_ = webrtc::Timestamp::MinusInfinity();
  int64_t nextNumber_ = 1;  // Of pictures' packets.

  std::deque<Packet> queue_;  // Before the pacer.
  bool isGoing_ = false;

  int64_t transportNumber_ = 0;
  std::map<int64_t, webrtc::SentPacket> underWay_;  // By transport number.
  std::map<int64_t, Sent> pictures_;                // By their packets' numbers.
  int64_t abandoned_ = 0;                           // The last of those that are not sent again.
  double media_ = 1, repeated_ = 0;                 // Bytes of late.
  webrtc::RateLimiter mayRepeat_{webrtc::Clock::GetRealTimeClock(), /*max_window_ms=*/500};  // As in the engine.
  webrtc::TransportLossReport losses_;
  webrtc::TimeDelta latestRoundTrip_ = webrtc::TimeDelta::Zero();
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_CALLER_H_
