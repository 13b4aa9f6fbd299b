#ifndef TESTS_SIMULATION_SIMULATEDCALL_H_
#define TESTS_SIMULATION_SIMULATEDCALL_H_

#include <memory>

#include "tests/simulation/impression.h"
#include "tests/simulation/relay.h"

namespace wyltest {

/// Somebody's way to the media server and back.
struct Links {
  Links(Simulation& simulation, LinkQuality quality) : up(simulation, quality), down(simulation, other(quality)) {}

  void change(const LinkQuality& quality) {
    up.change(quality);
    down.change(other(quality));
  }

  SimulatedLink up, down;

 private:
  static LinkQuality other(LinkQuality quality) {
    quality.seed += 1000;
    return quality;
  }
};

/// Anna speaks and shows herself, and Ben listens and watches, over a media server. Several calls may have the same
/// links.
class SimulatedCall {
 public:
  /// By `drift` does the clock of the server run ahead of hers.
  SimulatedCall(Simulation& simulation, Side side, Links& annas, Links& bens, unsigned seed = 1, double drift = 0)
      : simulation_(simulation),
        anna_(simulation, side, seed),
        server_(simulation, side, anna_, annas.down),
        ben_(simulation.now(), /*hasKit=*/side == Side::kit),
        toServer_(
            simulation, annas.up, annas.down, anna_, [this](const Packet& packet) { server_.handOn(packet); }, drift),
        toBen_(simulation, bens.down, bens.up, server_, [this](const Packet& packet) { show(packet); }),
        patience_(webrtc::TimeDelta::Millis(side == Side::kit ? 600 : 3000)) {
    server_.begin(toBen_);
    anna_.begin(toServer_);
    simulation.every(webrtc::TimeDelta::Millis(50), [this] { askForKeyFrame(); });
    simulation.every(webrtc::TimeDelta::Millis(10), [this] { ben_.listen(simulation_.now()); });
  }

  /// Somebody else begins to watch, too.
  void join() { server_.askForKeyFrame(); }

  /// Another one hears her, too, and loses so much of it.
  void loseElsewhere(double share) { server_.loseElsewhere(share); }

  /// What Ben had of it since the last time.
  Impression takeImpression() { return ben_.takeImpression(simulation_.now()); }
  Caller& anna() { return anna_; }

 private:
  void show(const Packet& packet) {
    const int64_t next = ben_.next();
    ben_.take(packet, simulation_.now());
    if (ben_.next() != next) waitsSince_ = simulation_.now();
  }
  void askForKeyFrame() {
    if (simulation_.now() - waitsSince_ < patience_) return;
    waitsSince_ = simulation_.now();
    server_.askForKeyFrame();
  }

  Simulation& simulation_;
  Caller anna_;
  Relay server_;
  Person ben_;
  Way toServer_, toBen_;
  const webrtc::TimeDelta patience_;  // Until Ben's side asks for a key frame.
  webrtc::Timestamp waitsSince_ = simulation_.now();
};

}  // namespace wyltest

#endif  // TESTS_SIMULATION_SIMULATEDCALL_H_
