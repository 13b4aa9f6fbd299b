// What bad networks do to calls through the kit, beside the same calls of clients that are nothing but the media
// engine.
//
//   bench_badlink                  the whole table, which takes an hour
//   bench_badlink loss speech      the rows whose names begin like this; most take a minute or two

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <exception>

#include "bench/measures.h"
#include "bench/waits.h"

namespace {

using namespace std::chrono_literals;
using namespace wylbench;
using wyltest::LinkQuality;

/// What the kit promises of a value.
struct Goal {
  enum Kind { none, above, below, noLess, noMore } kind = none;  ///< The last two: than with the bare engine.
  double bound = 0;

  bool isMet(double kit, double bareEngine) const {
    constexpr double kChance = 1.1;  // No two calls are the same.
    return kind == none || (kind == above && kit > bound) || (kind == below && kit < bound) ||
           (kind == noLess && kit * kChance > bareEngine) || (kind == noMore && kit < bareEngine * kChance + 1);
  }
  std::string text() const {
    constexpr const char* kTexts[] = {"", "> ", "< ", "no less", "no more"};
    return kTexts[kind] + (bound > 0 ? std::to_string(std::lround(bound)) : "");
  }
};

struct Row {
  std::string name, situation;
  Measure measure;
  std::vector<Goal> goals;  ///< In the order of the values. Those that are left out have none.
};

constexpr LinkQuality kNoisy{.delay = 50ms, .loss = 0.2};
constexpr LinkQuality kBursts{.delay = 50ms, .loss = 0.2, .burst = 3};
constexpr LinkQuality kNarrow{.delay = 25ms, .kbps = 500};
constexpr LinkQuality kPoliced{.delay = 25ms, .kbps = 500, .isPolicer = true};
constexpr LinkQuality kMobile{.delay = 40ms, .kbps = 300, .mostKbps = 6000, .queue = 2s, .atOnce = 20ms};

// Pictures a second, standstill, bit rate, width, delay, repairs.
const std::vector<Goal> kFluent = {{Goal::above, 29},  {Goal::below, 1}, {Goal::above, 1000}, {},
                                   {Goal::below, 300}, {Goal::below, 60}};
const std::vector<Goal> kNoWorse = {{Goal::noLess}, {Goal::noMore}, {Goal::noLess}, {}, {Goal::noMore}};
const std::vector<Goal> kHeardNoLater = {{}, {Goal::noMore}, {}, {}, {}, {}, {Goal::noMore}};
const std::vector<Goal> kUnchanged = {{Goal::noLess}, {Goal::noMore}, {Goal::noLess}, {},
                                      {Goal::noMore}, {Goal::noMore}};

const std::vector<Goal> kClear = {{Goal::below, 1}, {Goal::below, 250}, {Goal::below, 100}};
const std::vector<Goal> kSoon = {{}, {Goal::below, 1000}, {}, {Goal::below, 1000}};

// Joins go first: the kit keeps the cipher library ready, from which the bare engine would gain as well.
const Row kRows[] = {
    {"join-0", "a join", join({}), {{Goal::below, 71}}},
    {"join-50", "a join, 50 ms round trip", join({.delay = 25ms}), {{Goal::below, 221}}},
    {"join-100", "a join, 100 ms round trip", join({.delay = 50ms}), {{Goal::below, 371}}},
    {"join-late",
     "a join, 100 ms round trip, without a session that is ready",
     join({.delay = 50ms}, {.areReady = false}),
     {{Goal::below, 471}}},
    {"join-plain",
     "a join, 100 ms round trip, with a service that knows no quick joins",
     join({.delay = 50ms}, {.areQuick = false}),
     {{Goal::below, 571}}},
    {"join-10", "a join, 50 ms round trip, 10 % loss", join({.delay = 25ms, .loss = 0.1}), {{}, {Goal::below, 600}}},
    {"join-30", "a join, 50 ms round trip, 30 % loss", join({.delay = 25ms, .loss = 0.3}), {{}, {Goal::below, 3000}}},

    {"loss-up", "20 % loss each way and 100 ms, at the sender's end", pictures({.annas = kNoisy}), kFluent},
    {"loss-down", "20 % loss each way and 100 ms, at the viewer's end", pictures({.bens = kNoisy}), kFluent},
    {"loss-onset",
     "20 % loss that begins in a call",
     onset({.annas = kNoisy}),
     {{}, {Goal::below, 1000}, {Goal::above, 1000}}},
    {"loss-none", "no loss", pictures({}), kUnchanged},
    {"loss-bursts",
     "5 % loss in bursts of ten, at the sender's end",
     pictures({.annas = {.delay = 25ms, .loss = 0.05, .burst = 10}}),
     {{}, {}, {Goal::noLess}, {}, {}, {}, {}, {Goal::below, 300}}},
    {"loss-half",
     "50 % loss that begins in a call, at the viewer's end",
     onset({.bens = {.delay = 25ms, .loss = 0.5}}),
     {{Goal::above, 10}, {Goal::below, 1000}}},
    {"jitter",
     "packets that overtake each other, 30 ms at most, from some moment on",
     onset({.annas = {.delay = 25ms, .jitter = 30ms}}),
     {{Goal::noLess}, {Goal::below, 300}, {Goal::noLess}}},
    {"jitter-60", "packets that overtake each other, 60 ms at most",
     pictures({.annas = {.delay = 25ms, .jitter = 60ms}}), kNoWorse},
    {"narrow-beginning",
     "the first 15 s with 300 kbit/s, with a queue",
     beginning({.annas = {.delay = 25ms, .kbps = 300}}),
     {{Goal::above, 25}, {Goal::below, 1000}, {Goal::below, 1}}},
    {"narrow-onset",
     "500 kbit/s, with a queue, that begin in a call",
     onset({.annas = kNarrow}),
     {{Goal::noLess}, {Goal::below, 500}, {Goal::noLess}}},
    {"narrow-sudden",
     "500 kbit/s, without a queue, that begin in a call",
     onset({.annas = kPoliced}),
     {{Goal::noLess}, {Goal::below, 1000}, {Goal::noLess}}},
    {"narrow-swings",
     "a link that swings between 0.5 and 3 Mbit/s",
     swings(kNarrow, {.delay = 25ms, .kbps = 3000}),
     {{Goal::below, 2}}},
    {"narrow-shared",
     "2 Mbit/s, shared with the bare engine",
     sharedLink({.delay = 25ms, .kbps = 2000}),
     {{Goal::noLess}, {Goal::noLess}, {Goal::below, 120}}},
    {"shared-home",
     "1.5 Mbit/s at home, where two watch beside a download",
     sharedHome({.delay = 25ms, .kbps = 1500}),
     {{Goal::noMore}, {}, {Goal::noMore}}},
    {"narrow-viewer",
     "1 Mbit/s at the viewer's end",
     pictures({.bens = {.delay = 25ms, .kbps = 1000}}),
     {{Goal::above, 25}, {Goal::below, 1}}},
    {"mobile-viewer", "0.3 to 6 Mbit/s, 80 ms, at the viewer's end", pictures({.bens = kMobile}), kHeardNoLater},
    {"mobile-sender", "the same at the sender's end", pictures({.annas = kMobile}), kHeardNoLater},
    {"narrow-sizes",
     "500 kbit/s at one viewer's end, of a picture in several sizes",
     narrowViewer({.delay = 25ms, .kbps = 500}, /*hasSizes=*/true),
     {{Goal::above, 25}, {Goal::below, 1}, {}, {Goal::below, 300}, {Goal::below, 1}, {}, {Goal::above, 1279}}},
    {"narrow-voice",
     "120 kbit/s at one viewer's end",
     narrowViewer({.delay = 25ms, .kbps = 120}, /*hasSizes=*/false),
     {{}, {}, {}, {}, {Goal::below, 1}, {Goal::below, 250}, {Goal::above, 1279}}},
    {"narrow-queue", "500 kbit/s, with a queue", pictures({.annas = kNarrow}), kNoWorse},
    {"narrow-policer", "500 kbit/s, without a queue", pictures({.annas = kPoliced}), kNoWorse},

    {"stall", "5 s after one in which everything waited", stall(1s), {{Goal::below, 250}, {Goal::below, 500}}},
    {"after-cut", "soon after a cut of 1 s", recovery({.loss = 1}, 1s), {{Goal::noLess}, {Goal::noMore}}},
    {"after-narrow", "soon after 15 s with 500 kbit/s", recovery(kNarrow, 15s), {{Goal::noLess}, {Goal::below, 500}}},

    {"speech-up", "speech, 20 % loss each way and 100 ms, at the speaker's end", speech({.annas = kNoisy}), kClear},
    {"speech-down", "speech, 20 % loss each way and 100 ms, at the hearer's end", speech({.bens = kNoisy}), kClear},
    {"speech-bursts", "speech, the same in bursts of three", speech({.bens = kBursts}), kClear},

    {"back-1", "back after 1 s without a network", cut(10, 1s), kSoon},
    {"back-5", "back after 5 s without a network", cut(10, 5s), kSoon},
    {"back-20", "back after 20 s without a network", cut(5, 20s), kSoon},
    {"back-60", "back after 60 s without a network", cut(2, 60s), kSoon},
    {"back-changed", "back after a change of network", changeOfNetwork(10), kSoon},
    {"back-restarted", "back after a restart of the media server", restart(10), {}},
};

void print(const Row& row) {
  std::printf("\n%s: %s\n", row.name.c_str(), row.situation.c_str());
  const std::vector<Value> bareEngine = row.measure(Side::bareEngine), kit = row.measure(Side::kit);
  for (size_t i = 0; i < kit.size(); ++i) {
    const Goal goal = i < row.goals.size() ? row.goals[i] : Goal();
    std::printf("  %-28s %9.1f %9.1f  %-8s %s\n", kit[i].name.c_str(), bareEngine[i].number, kit[i].number,
                goal.text().c_str(), goal.isMet(kit[i].number, bareEngine[i].number) ? "" : "missed");
  }
  double load = 0;
  getloadavg(&load, 1);
  std::printf("  %-28s %19.1f\n", "load of the machine", load);
}

}  // namespace

int main(int count, char** arguments) {
  const std::vector<std::string> wanted(arguments + 1, arguments + count);
  const auto isWanted = [&](const Row& row) {
    return wanted.empty() ||
           std::any_of(wanted.begin(), wanted.end(), [&](const auto& name) { return row.name.starts_with(name); });
  };
  std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
  std::printf("%-30s %9s %9s  %s\n", "", "engine", "kit", "goal");
  for (const Row& row : kRows) {
    if (!isWanted(row)) continue;
    try {
      print(row);
    } catch (const std::exception& error) {
      std::printf("  not measured: %s\n", error.what());
    }
  }
}
