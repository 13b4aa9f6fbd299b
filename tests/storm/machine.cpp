// What befalls this machine. The system's own functions are replaced for this program: it needs neither root nor
// another clock.

#include <dlfcn.h>
#include <sys/syscall.h>
#include <sys/time.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <string>

#include "tests/storm/troubles.h"
#include "tests/support/othernetwork.h"

namespace {

std::atomic<time_t> clockIsAheadBy{0};

}  // namespace

extern "C" int clock_gettime(clockid_t clock, timespec* time) noexcept {
  const auto result = static_cast<int>(syscall(SYS_clock_gettime, clock, time));
  if (clock == CLOCK_REALTIME && result == 0) time->tv_sec += clockIsAheadBy;
  return result;
}

extern "C" int gettimeofday(timeval* time, void* /*zone*/) noexcept {
  timespec now;
  const int result = clock_gettime(CLOCK_REALTIME, &now);
  *time = {.tv_sec = now.tv_sec, .tv_usec = now.tv_nsec / 1000};
  return result;
}

namespace wyltest {
namespace {

void changeAddress(StandInService&, Dice&) { ownAddress = kOtherAddress; }

void jumpInTime(StandInService&, Dice& dice) { clockIsAheadBy = dice.below(7201) - 3600; }

/// The whole process, as a suspended machine does. It cannot wake up by itself.
void freeze(StandInService&, Dice& dice) {
  const std::string process = std::to_string(getpid()), seconds = std::to_string(dice.below(5));
  std::ignore = std::system(("kill -STOP " + process + "; sleep " + seconds + "; kill -CONT " + process).c_str());
}

/// For the rest of the storm.
void loseUdp(StandInService& service, Dice&) {
  service.media().setLinks({.loss = 1});
  for (const int node : service.media().connected()) service.media().changeLinks(node, {.loss = 1});
}

}  // namespace

void recoverMachine() { ownAddress = nullptr; }

const Ideas<StandInService> kMishaps = {
    {"changesItsAddress", changeAddress, 4},
    {"jumpsInTime", jumpInTime, 4},
    {"freezes", freeze, 2},
    {"losesUdp", loseUdp, 1},
};

}  // namespace wyltest
