// Several people do at random what an application can do, while the service is cut off, refuses and restarts, the
// machine changes its network and stands still, and somebody hostile is in the room, too. At each rest and at the end,
// promises must hold. When one is broken, this says which, and the shortest list of steps that still breaks it.
//
//   storm [--seconds N] [--seed N] [--log FILE] [KNOWN...]   New storms, after those of the files.
//   storm --at-once N ...                                   Several at the same time: each takes one or two cores.
//   storm --play FILE                                       One storm in this process, for a debugger.
//
// A file holds the number of a storm, or a list of steps. Lists last: numbers mean something else as soon as somebody
// has a new idea.
//
// To add something that people do: a function in ideas.cpp, and its row in the table there. The same for somebody
// hostile in hostile.cpp, for the service in troubles.cpp, and for this machine in machine.cpp; for who uses the
// Objective-C API, a row in artist.mm, which does it, and one in artist.cpp with its chance. `stepsOf` says who does
// how much, and `Scene::rest` what must hold. `STORM_STORY=1 storm --play FILE` tells all as it happens.

#include <getopt.h>
#include <malloc.h>
#include <sanitizer/allocator_interface.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <mutex>
#include <set>
#include <sstream>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/storm/scene.h"
#include "tests/storm/trials.h"
#include "tests/support/pretendeddevices.h"
#include "tests/support/xserver.h"
#include "wyl/iwylengine.h"

namespace wyltest {
namespace {

using Clock = std::chrono::steady_clock;

constexpr size_t kSomeBytes = 16 << 20;  // For what is kept once more.

/// Many in a day, and every day others.
uint64_t firstSeedOfToday() {
  return 100'000 * std::chrono::floor<std::chrono::days>(std::chrono::system_clock::now()).time_since_epoch().count();
}

Steps read(const std::string& file) {
  std::ifstream in(file);
  if (!in) throw std::runtime_error("cannot read " + file);
  Steps steps;
  for (std::string line; std::getline(in, line);) {
    std::istringstream words(line);
    if (Step step; words >> step) {
      steps.push_back(step);
    } else if (!line.empty()) {
      return stepsOf(std::stoull(line));
    }
  }
  return steps;
}

/// For this process and those that it starts, which may end without tidying up.
struct Equipment {
  const PretendedDevices devices;
  const XServer display{"320x240"};
};

struct Belongings {
  std::set<std::string> descriptors;  // What they stand for.
  size_t bytes;
};

size_t allocatedBytes() {
#if __has_feature(address_sanitizer)
  return __sanitizer_get_current_allocated_bytes();
#else
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
#endif
}

Belongings belongings() {
  Belongings belongings = {.bytes = allocatedBytes()};
  for (const auto& descriptor : std::filesystem::directory_iterator("/proc/self/fd")) {
    std::error_code gone;
    const std::string what = std::filesystem::read_symlink(descriptor, gone);
    const bool isOwnLook = what.starts_with("/proc/");
    if (!gone && !isOwnLook) belongings.descriptors.insert(what);
  }
  return belongings;
}

void play(const Steps& steps, bool isHasty) {
  Story story(isHasty);
  if (isHasty) return Scene(steps, story).play();
  Scene({}, story).play();  // What is made once is there to stay.
  const Belongings before = belongings();
  Scene(steps, story).play();
  const Belongings after = belongings();
  if (after.descriptors.size() > before.descriptors.size()) {
    std::string left;
    for (const std::string& each : after.descriptors) left += before.descriptors.contains(each) ? "" : " " + each;
    story.fault(kAllDescriptors, "but for" + left);
  }
  if (after.bytes > before.bytes + kSomeBytes) {
    story.fault(kAllMemory, "but for " + std::to_string(after.bytes - before.bytes) + " bytes");
  }
}

struct Storm {
  std::string name;
  Steps steps;
};

/// With the shortest list of steps that it takes.
void tell(const Storm& storm, const Outcome& outcome) {
  const auto& [name, steps] = storm;
  std::cout << outcome.story << "\nLooking for the steps that it takes..." << std::endl;
  const Steps shortest = shortened(steps, outcome.broken);
  std::copy(shortest.begin(), shortest.end(), std::ostream_iterator<Step>(std::cout, "\n"));
  std::cout << "\nThese " << shortest.size() << " of the " << steps.size() << " steps of storm " << name
            << " are enough.\n"
            << outcome.broken << std::endl;
}

/// The known storms and then new ones, until `end` or until one breaks a promise.
bool areHarmless(const std::vector<Storm>& known, uint64_t seed, Clock::time_point end, long atOnce) {
  std::mutex lock;
  size_t begun = 0;
  bool isWell = true;
  const auto playNext = [&] {
    for (std::unique_lock turn(lock); isWell; turn.lock()) {
      const size_t number = begun++;
      if (number > known.size() && Clock::now() >= end) return;  // At least one is new, however long the others took.
      const uint64_t next = seed + number - known.size();
      const Storm storm = number < known.size() ? known[number] : Storm{std::to_string(next), stepsOf(next)};
      std::cout << "storm " << storm.name << std::endl;
      turn.unlock();
      const Outcome outcome = playElsewhere(storm.steps);
      if (outcome.broken.empty()) continue;
      turn.lock();
      if (std::exchange(isWell, false)) tell(storm, outcome);
      return;
    }
  };
  std::vector<std::jthread> threads(atOnce);
  for (std::jthread& thread : threads) thread = std::jthread(playNext);
  threads.clear();
  return isWell;
}

}  // namespace
}  // namespace wyltest

int main(int count, char** arguments) {
  const auto equipment = getenv("WYL_CAMERA") ? nullptr : std::make_unique<wyltest::Equipment>();
  const option names[] = {{"seconds", required_argument, nullptr, 's'},
                          {"seed", required_argument, nullptr, 'n'},
                          {"hasty", no_argument, nullptr, 'h'},
                          {"play", required_argument, nullptr, 'p'},
                          {"log", required_argument, nullptr, 'l'},
                          {"at-once", required_argument, nullptr, 'a'},
                          {}};
  bool isHasty = false;  // To look for the shortest list.
  long seconds = 10, atOnce = 1;
  uint64_t seed = wyltest::firstSeedOfToday();
  for (int found; (found = getopt_long(count, arguments, "", names, nullptr)) != -1;) {
    if (found == '?') return 2;
    if (found == 's') seconds = std::strtol(optarg, nullptr, 10);
    if (found == 'a') atOnce = std::strtol(optarg, nullptr, 10);
    if (found == 'n') seed = std::strtoull(optarg, nullptr, 10);
    if (found == 'l') qelv::wyl::IWYLEngine::setLogParams("info", optarg);
    if (found == 'h') isHasty = true;
    if (found == 'p') {
      wyltest::play(wyltest::read(optarg), isHasty);
      return 0;
    }
  }
  // For those that play elsewhere.
  setenv("LSAN_OPTIONS", "suppressions=" KNOWN_LEAKS, /*overwrite=*/0);
  if (equipment) {
    setenv(wyltest::Story::kDisplay, std::to_string(equipment->display.process()).c_str(), /*overwrite=*/1);
  }
  const auto end = wyltest::Clock::now() + std::chrono::seconds(seconds);
  std::vector<wyltest::Storm> known;
  for (int i = optind; i < count; ++i) known.push_back({arguments[i], wyltest::read(arguments[i])});
  return wyltest::areHarmless(known, seed, end, atOnce) ? 0 : 1;
}
