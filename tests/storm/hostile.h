#ifndef TESTS_STORM_HOSTILE_H_
#define TESTS_STORM_HOSTILE_H_

#include <memory>
#include <string>
#include <vector>

#include "tests/service/standinservice.h"
#include "tests/service/tests/rawclient.h"
#include "tests/storm/forger.h"
#include "tests/storm/steps.h"

namespace wyltest {

/// Is in the room without a kit, and says what no kit would say. What he may do to others, as anybody may, he leaves to
/// honest people: nothing of what he says may end, mute, hide or rename another.
class Hostile {
 public:
  static constexpr char kName[] = "mallory";

  explicit Hostile(StandInService& service);

  void act(const Step& step);

  // For ideas.

  /// To anybody, if it is for one.
  void say(room_pdu::Packet pdu, Dice& dice);
  void send(room_pdu::Packet pdu);
  /// The service does with it what it does with such messages.
  void ask(room_pdu::Packet pdu);
  /// To everybody, past the service, which would keep it back or tell newcomers, too.
  void tellPresent(room_pdu::Packet pdu);
  /// The addresses of files that are not what they seem.
  const std::vector<std::string>& images() const { return images_; }
  int anybody(Dice& dice) const { return others_.empty() ? 0 : dice.oneOf(others_); }
  Forger& forger() { return forger_; }
  int nodeId() const { return nodeId_; }
  const std::vector<int>& others() const { return others_; }
  void leave() { client_.reset(); }
  bool hasFlooded = false;  ///< With short messages that mean much.

 private:
  void enter();
  void listen();

  StandInService& service_;
  const std::vector<std::string> images_;
  Forger forger_;
  std::unique_ptr<RawSignalClient> client_;  // While he is in the room.
  int nodeId_ = 0;
  std::vector<int> others_;  // Their nodes.
  int32_t lastReceived_ = 0;
};

extern const Ideas<Hostile> kHostileIdeas;

/// Whether it may change the whiteboards.
bool isScribble(const Step& step);

}  // namespace wyltest

#endif  // TESTS_STORM_HOSTILE_H_
