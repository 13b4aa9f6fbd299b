#include "tests/storm/weather.h"

#include <thread>

namespace wyltest {
namespace {

constexpr int kLongestTroubleMs = 2500;
constexpr int kLongestPauseMs = 1500;

}  // namespace

// `begin` is a plain function pointer, so the lambdas cannot capture anything. What one of them
// sets for longer needs its opposite in `clearUp`. A true at the end marks the loss of the room;
// elsewhere `forgets` stays false.
const std::vector<Weather::Trouble> Weather::kTroubles = {
    {"all connections are cut", [](StandInService& service) { service.cutConnections(); }},
    {"signalling is cut", [](StandInService& service) { service.room().cutConnections(); }},
    {"media are cut", [](StandInService& service) { service.media().cutConnections(); }},
    {"all is silent", [](StandInService& service) { service.staySilent(true); }},
    {"signalling is silent", [](StandInService& service) { service.room().staySilent(true); }},
    {"media are silent", [](StandInService& service) { service.media().staySilent(true); }},
    {"the service disappears", [](StandInService& service) { service.disappear(); }},
    {"the room server disappears", [](StandInService& service) { service.room().disappear(); }},
    {"the room server forgets", [](StandInService& service) { service.room().forget(); }, true},
    {"the room refuses", [](StandInService& service) { service.room("lobby").refuse(507); }},
    {"the room ignores joins", [](StandInService& service) { service.room("lobby").ignoreJoins(true); }},
    {"the room takes its time",
     [](StandInService& service) { service.room("lobby").delayJoins(std::chrono::milliseconds(500)); }},
    {"the room is closed", [](StandInService& service) { service.room("lobby").close(810); }, true},
    {"the room refuses media", [](StandInService& service) { service.room("lobby").refuseMedia(500); }},
    {"the room ignores media", [](StandInService& service) { service.room("lobby").ignoreMedia(true); }},
};

void Weather::change() {
  const Trouble& trouble = dice_.oneOf(kTroubles);
  // Once true it stays true, whatever the later troubles are.
  hasForgotten_ |= trouble.forgets;
  story_.tell("weather", trouble.name);
  trouble.begin(service_);
  std::this_thread::sleep_for(dice_.upTo(kLongestTroubleMs));
  clearUp();
  // Blocks the caller again: with the trouble itself, up to 2500 + 1500 ms, so 4 s of sleep.
  std::this_thread::sleep_for(dice_.upTo(kLongestPauseMs));
}

// Takes back every setting, whichever trouble was on, but leaves `hasForgotten_` alone: fine
// weather does not bring back what the room server knew.
void Weather::clearUp() {
  service_.staySilent(false);
  service_.comeBack();
  Room& room = service_.room("lobby");
  room.refuse(0);
  room.ignoreJoins(false);
  room.delayJoins(std::chrono::milliseconds(0));
  room.refuseMedia(0);
  room.ignoreMedia(false);
  // `Story::tell` drops a line that repeats the last one, so clearing up twice in a row is told
  // once.
  story_.tell("weather", "is fine");
}

}  // namespace wyltest
