/*
 * Holds the table of link conditions to judge calls under, and plays them. For each situation and
 * side, five calls with different seeds run one after another, each in a simulation of its own,
 * and their impressions are averaged. A single run sets up both links, the judged call and whoever
 * else shares the links, goes through the phases before the judgement, discards what was noticed
 * until then, and returns what is noticed in the phases that count. Links change only between
 * phases; the calls on them go on.
 */
#include "tests/simulation/situations.h"

#include <memory>
#include <utility>

#include "tests/simulation/download.h"

namespace wyltest {
namespace {

using namespace std::chrono_literals;

constexpr LinkQuality kGood{.delay = 25ms};
// Delays are for one direction, and Links gives both directions the same: 50 ms here are the 100
// ms there and back that the table speaks of, as the 300 ms of kFar are its 600 ms.
constexpr LinkQuality kNoisy{.delay = 50ms, .loss = 0.2};
constexpr LinkQuality kLossy{.delay = 50ms, .loss = 0.1};
constexpr LinkQuality kNarrow{.delay = 25ms, .kbps = 500};
// The same rate as kNarrow, but what exceeds it finds no queue to wait in.
constexpr LinkQuality kPoliced{.delay = 25ms, .kbps = 500, .isPolicer = true};
constexpr LinkQuality kThin{.delay = 25ms, .kbps = 300};
constexpr LinkQuality kShared{.delay = 25ms, .kbps = 2000};
// Here `kbps` is the lower end of a changing rate and `mostKbps` the upper one.
constexpr LinkQuality kMobile{.delay = 40ms, .kbps = 300, .mostKbps = 6000, .queue = 2s, .atOnce = 20ms};
constexpr LinkQuality kMobileEdge{.delay = 40ms, .kbps = 50, .mostKbps = 150, .queue = 2s, .atOnce = 20ms};
constexpr LinkQuality kCut{.loss = 1};
constexpr LinkQuality kBursts{.delay = 25ms, .loss = 0.05, .burst = 10};
constexpr LinkQuality kNoisyNarrow{.delay = 25ms, .loss = 0.05, .kbps = 1000};
constexpr LinkQuality kFar{.delay = 300ms, .loss = 0.02};
constexpr LinkQuality kOvertaking{.delay = 25ms, .jitter = 60ms};
constexpr LinkQuality kOneMegabit{.delay = 25ms, .kbps = 1000};
constexpr LinkQuality kOnlySmall{.delay = 25ms, .kbps = 200};
constexpr LinkQuality kOnlyVoice{.delay = 25ms, .kbps = 120};
constexpr LinkQuality kHome{.delay = 25ms, .kbps = 1500};

/// Until both ends know their links.
constexpr auto kSettle = 15s;

/// Everything waits now and then, as where a wireless network looks for others.
std::vector<Phase> hiccups(std::chrono::seconds pause, std::chrono::milliseconds longest, int times) {
  // The delay falls by as much as time passes, so whatever is sent during a pause arrives at about
  // the same moment. With 120 ms on top of 25 ms, a packet sent at 0 ms takes 145 ms and one sent
  // at 10 ms takes 135 ms; both are there at 145 ms. Each pause is thus 12 phases of 10 ms.
  constexpr auto kStep = 10ms;
  std::vector<Phase> phases;
  for (; times > 0; --times) {
    // The empty quality is Anna's link, so all of this happens at Ben's end.
    phases.push_back({pause, {}, kGood});
    for (auto left = longest; left > 0ms; left -= kStep) phases.push_back({kStep, {}, {.delay = kGood.delay + left}});
  }
  return phases;
}

LinkQuality seeded(LinkQuality quality, unsigned seed) {
  quality.seed = seed;
  return quality;
}

// Plays one call. The same arguments give links and calls the same seeds, and both sides are given
// the same ones, so that they meet like conditions. The objects made after the simulation go
// before it does, while their tasks may still be waiting in it; that is harmless only because it
// does not run again.
Impression impressionOf(const Situation& situation, Side side, unsigned seed) {
  Simulation simulation;
  // The links must have a quality before the first phase starts. Without any phases before the
  // judgement, `phases` must not be empty.
  const Phase& first = situation.before.empty() ? situation.phases.front() : situation.before.front();
  // Ben's seed differs from Anna's, so that their links do not lose the same packets in step. The
  // way down of each differs by another 1000, which Links adds.
  Links annas(simulation, seeded(first.annas, seed)), bens(simulation, seeded(first.bens, seed + 1)),
      good(simulation, {});
  SimulatedCall call(simulation, side, annas, bens, seed, situation.drift);

  // These names are bound by position and must keep the order in which the fields of Others are
  // declared.
  const auto& [bareCallers, callers, viewers, download, isMutual, lossElsewhere] = situation.others;
  std::vector<std::unique_ptr<SimulatedCall>> others;
  const auto join = [&](int count, Side othersSide, Links& from, Links& to) {
    for (; count > 0; --count) {
      // Counts on through all the groups: in the run with seed 2, the third of the others gets
      // 202. This keeps them apart from each other and from the judged call.
      const auto othersSeed = static_cast<unsigned>(100 * seed + others.size());
      others.push_back(std::make_unique<SimulatedCall>(simulation, othersSide, from, to, othersSeed));
    }
  };
  // Callers load Anna's way up and viewers load Ben's way down, each with a good link at the other
  // end, so that the link in question is what they compete for. Bare callers use the plain engine
  // whichever side is judged; the rest are of the judged side.
  join(bareCallers, Side::bareEngine, annas, good);
  join(callers, side, annas, good);
  join(viewers, side, good, bens);
  // The same two links the other way round: Ben's pictures go up his link and down Anna's, against
  // the judged call.
  if (isMutual) join(1, side, bens, annas);
  std::unique_ptr<Download> file;
  if (download) file = std::make_unique<Download>(simulation, bens.down, bens.up);

  const auto run = [&](const std::vector<Phase>& phases) {
    for (const auto& [time, annasNow, bensNow] : phases) {
      // Changes the links in place, so calls keep what they have learnt about them. Seeds are set
      // anew since the table's qualities do not carry the run's own.
      annas.change(seeded(annasNow, seed));
      bens.change(seeded(bensNow, seed + 1));
      simulation.run(webrtc::TimeDelta::Millis(time.count()));
    }
  };
  // Zero means that nobody joins. It must not reach every(), where a task that is due again at
  // once would keep the clock from moving.
  if (situation.joins > 0ms) {
    simulation.every(webrtc::TimeDelta::Millis(situation.joins.count()), [&] { call.join(); });
  }
  call.loseElsewhere(lossElsewhere);
  if (situation.fedKbps > 0) call.anna().feed(webrtc::DataRate::KilobitsPerSec(situation.fedKbps));
  run(situation.before);
  // Taken only to be dropped, so that the judgement starts here. With nothing before, the
  // beginning of the call itself is judged, as in the situations whose names end in "begin".
  if (!situation.before.empty()) call.takeImpression();
  run(situation.phases);
  return call.takeImpression();
}

}  // namespace

const std::vector<Situation>& situations() {
  // A row gives the name, the description, the phases before and those that count, then the
  // others, joins, fed rate and drift where they matter. In a phase, the first quality is Anna's
  // link and the second Ben's, and one left out is the default: {30s, kNoisy} is noisy at the
  // sender's end, {30s, {}, kNoisy} at the viewer's. "The same" in a description refers to rows
  // above it, so moving a row can change what it seems to say.
  static const std::vector<Situation> all = {
      {"good", "a good link", {{kSettle, kGood}}, {{30s, kGood}}},
      {"good-joins", "somebody joins twice a second", {{kSettle, kGood}}, {{30s, kGood}}, {}, 500ms},
      {"good-fed", "encoded pictures of 4 Mbit/s", {}, {{30s, kGood}}, {}, {}, 4000},

      {"loss-begin", "20 % loss and 100 ms, at first", {}, {{15s, kNoisy}}},
      {"loss-up", "the same later", {{kSettle, kNoisy}}, {{30s, kNoisy}}},
      {"loss-down", "the same at the viewer's end", {{kSettle, {}, kNoisy}}, {{30s, {}, kNoisy}}},
      {"loss-onset", "the same when it begins", {{kSettle, kGood}}, {{15s, kNoisy}}},
      {"loss-half", "50 % loss that begins", {{kSettle, kGood}}, {{15s, {.delay = 25ms, .loss = 0.5}}}},
      {"loss-half-viewer",
       "the same at the viewer's end",
       {{kSettle, kGood}},
       {{15s, {}, {.delay = 25ms, .loss = 0.5}}}},
      {"loss-bursts", "5 % loss in bursts of ten", {{kSettle, kBursts}}, {{30s, kBursts}}},
      {"loss-narrow", "5 % loss on 1 Mbit/s", {{kSettle, kNoisyNarrow}}, {{30s, kNoisyNarrow}}},
      {"loss-sudden",
       "500 kbit/s without a queue after 10 % loss",
       {{kSettle, {.delay = 25ms, .loss = 0.1}}},
       {{15s, kPoliced}}},
      {"satellite", "600 ms, 2 % loss", {{kSettle, kFar}}, {{30s, kFar}}},
      {"satellite-later", "a clock there that runs ahead", {{240s, kFar}}, {{30s, kFar}}, {}, {}, {}, 0.0005},

      {"jitter", "packets overtake each other by 30 ms", {{kSettle, kGood}}, {{15s, {.delay = 25ms, .jitter = 30ms}}}},
      {"jitter-60", "the same with 60 ms", {{kSettle, kOvertaking}}, {{30s, kOvertaking}}},
      {"jitter-gone",
       "after 15 s in which they did so by 300 ms",
       {{kSettle, kGood}, {15s, {.delay = 25ms, .jitter = 300ms}}, {15s, kGood}},
       {{15s, kGood}}},
      {"stall", "after a second in which all waited", {{kSettle, kGood}, {1s, {.delay = 1s}}}, {{15s, kGood}}},
      {"hiccups", "all waits for 120 ms every 5 s", hiccups(5s, 120ms, 3), hiccups(5s, 120ms, 6)},
      {"longer", "a way that gets longer by 150 ms", {{kSettle, kGood}}, {{15s, {.delay = 175ms}}}},

      {"narrow-begin", "300 kbit/s, at first", {}, {{15s, kThin}}},
      {"narrow-two", "the same for two who begin", {}, {{15s, kThin}}, {.callers = 1}},
      {"narrow-queue", "500 kbit/s", {{kSettle, kNarrow}}, {{30s, kNarrow}}},
      {"narrow-onset", "the same when it begins", {{kSettle, kGood}}, {{15s, kNarrow}}},
      {"narrow-later",
       "the same, long after packets overtook",
       {{kSettle, kGood}, {1s, {.delay = 25ms, .jitter = 500ms}}, {60s, kGood}},
       {{15s, kNarrow}}},
      {"narrow-policer", "500 kbit/s without a queue", {{kSettle, kPoliced}}, {{30s, kPoliced}}},
      {"narrow-sudden", "the same when it begins", {{kSettle, kGood}}, {{15s, kPoliced}}},
      {"narrow-viewer", "1 Mbit/s at the viewer's end", {{kSettle, {}, kOneMegabit}}, {{30s, {}, kOneMegabit}}},
      {"narrow-small", "200 kbit/s there", {{kSettle, {}, kOnlySmall}}, {{30s, {}, kOnlySmall}}},
      {"narrow-voice", "120 kbit/s there", {{kSettle, {}, kOnlyVoice}}, {{30s, {}, kOnlyVoice}}},
      {"voice-barely",
       "55 kbit/s there when it begins",
       {{kSettle, {}, kGood}},
       {{60s, {}, {.delay = 25ms, .kbps = 55}}}},
      {"voice-queue",
       "60 kbit/s with a queue of a second",
       {{kSettle, {}, kGood}},
       {{60s, {}, {.delay = 25ms, .kbps = 60, .queue = 1s}}}},
      {"voice-longer",
       "120 kbit/s, a way that gets longer",
       {{kSettle, {}, kOnlyVoice}},
       {{60s, {}, {.delay = 150ms, .kbps = 120, .queue = 2s}}}},
      {"narrow-after", "good again after 500 kbit/s", {{kSettle, kNarrow}, {5s, kGood}}, {{10s, kGood}}},
      {"narrow-moment",
       "good again after a moment of 80 kbit/s",
       {{kSettle, {}, kGood}, {300ms, {}, {.delay = 25ms, .kbps = 80}}, {10s, {}, kGood}},
       {{10s, {}, kGood}}},
      {"narrow-noise",
       "the same after 5 s of 1.2 Mbit/s, and 10 % loss up",
       {{kSettle, kLossy}, {5s, kLossy, {.delay = 10ms, .kbps = 1200, .queue = 900ms}}, {30s, kLossy, kGood}},
       {{15s, kLossy, kGood}}},
      {"queue-gone",
       "good again after 2 s with a long queue",
       {{kSettle, {}, kGood}, {2s, {}, {.delay = 300ms, .kbps = 1500, .queue = 4s}}, {10s, {}, kGood}},
       {{10s, {}, kGood}}},

      {"mutual-onset", "300 kbit/s that begin, both send", {{kSettle, kGood}}, {{15s, kThin}}, {.isMutual = true}},
      {"mutual-viewer", "the same at the viewer's end", {{kSettle, {}, kGood}}, {{15s, {}, kThin}}, {.isMutual = true}},

      {"repeats-voice",
       "120 kbit/s, somebody else loses half",
       {{kSettle, {}, kOnlyVoice}},
       {{30s, {}, kOnlyVoice}},
       {.lossElsewhere = 0.5}},
      {"repeats-picture",
       "the same with 300 kbit/s",
       {{kSettle, {}, kThin}},
       {{30s, {}, kThin}},
       {.lossElsewhere = 0.5}},

      {"shared-bare", "2 Mbit/s with a bare engine", {{kSettle, kShared}}, {{30s, kShared}}, {.bareCallers = 1}},
      {"shared-same", "2 Mbit/s with somebody alike", {{kSettle, kShared}}, {{30s, kShared}}, {.callers = 1}},
      {"shared-home",
       "three viewers and TCP on 1.5 Mbit/s",
       {{kSettle, {}, kHome}},
       {{30s, {}, kHome}},
       {.viewers = 2, .download = true}},

      {"mobile-viewer", "0.3 to 6 Mbit/s at the viewer's end", {{kSettle, {}, kMobile}}, {{60s, {}, kMobile}}},
      {"mobile-sender", "the same at the sender's end", {{kSettle, kMobile}}, {{60s, kMobile}}},
      {"mobile-edge", "50 to 150 kbit/s there from some moment on", {{kSettle, {}, kMobile}}, {{30s, {}, kMobileEdge}}},
      {"mobile-edge-up", "the same at the sender's end", {{45s, kMobile}}, {{60s, kMobileEdge}}},
      {"mobile-begin", "0.3 to 6 Mbit/s, just joined", {}, {{10s, {}, kMobile}}},
      {"train",
       "cuts of 2 and 3 s, 300 kbit/s between",
       {{kSettle, kGood}},
       {{2s, kCut}, {5s, kThin}, {3s, kCut}, {10s, kGood}}},
  };
  return all;
}

// Seeds 1 to 5 are fixed, so a second judgement uses the same chances as the first and a
// difference between the sides does not come from other seeds.
Impression impressionOf(const Situation& situation, Side side) {
  constexpr unsigned kCalls = 5;
  Impression sum;
  for (unsigned seed = 1; seed <= kCalls; ++seed) {
    const Impression one = impressionOf(situation, side, seed);
    // Each call adds its fifth: delays of 10, 20, 30, 40 and 50 ms sum up to 2 + 4 + 6 + 8 + 10 =
    // 30. A field of Impression that is not in this list keeps its initial value in the result, so
    // a new one has to be added here. The longest still picture, too, is an average over the
    // calls, not the longest of all.
    for (const auto value : {&Impression::still, &Impression::longestMs, &Impression::delayMs, &Impression::kbps,
                             &Impression::voiceMs, &Impression::voiceMissing}) {
      sum.*value += one.*value / kCalls;
    }
  }
  return sum;
}

}  // namespace wyltest
