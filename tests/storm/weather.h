#ifndef TESTS_STORM_WEATHER_H_
#define TESTS_STORM_WEATHER_H_

#include <vector>

#include "tests/service/standinservice.h"
#include "tests/storm/dice.h"
#include "tests/storm/story.h"

namespace wyltest {

/// What befalls the service and the way to it.
class Weather {
 public:
  Weather(StandInService& service, uint64_t seed, Story& story) : service_(service), dice_(seed), story_(story) {}

  /// Something happens, and lasts for a while.
  void change();
  /// All is well again.
  void clearUp();

  /// Whether the service has lost what it knew of the room.
  bool hasForgotten() const { return hasForgotten_; }

 private:
  struct Trouble {
    const char* name;
    void (*begin)(StandInService& service);
    bool forgets = false;
  };
  static const std::vector<Trouble> kTroubles;

  StandInService& service_;
  Dice dice_;
  Story& story_;
  bool hasForgotten_ = false;
};

}  // namespace wyltest

#endif  // TESTS_STORM_WEATHER_H_
