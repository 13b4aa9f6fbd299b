/*
 * Draws up a storm from a seed, plays it against a service of its own and checks what must hold
 * when it is over. `stepsOf` makes a list ordered by time; the constructor sets up the service as
 * the list's oddities want it, logs in and gives each name in the list a player. `play` cuts the
 * list at its rests, plays each stretch with a thread for each name, and calls `rest` once these
 * have ended. There all troubles stop, and questions are repeated until everybody agrees with the
 * service's own records.
 */
#include "tests/storm/scene.h"

#include <algorithm>
#include <thread>

#include "tests/storm/troubles.h"

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using qelv::wyl::IWYLEngine;

constexpr int kPeople = 4;
constexpr auto kLongestStorm = 10s;

std::string nameOf(int person) { return "user" + std::to_string(person); }

// Runs before there is a service, as its settings are needed to construct it. Oddities are steps
// like others, so a list of steps alone is enough to repeat a storm.
ServiceSettings settingsFrom(const Steps& steps) {
  ServiceSettings settings = {.pingTimeout = 2000ms, .pingInterval = 300ms, .grace = 3000ms};
  for (const Step& step : steps) {
    if (step.who == "oddity") act(settings, kOddities, step);
  }
  return settings;
}

bool isHostile(const Step& step) { return step.who == Hostile::kName; }
bool isRest(const Step& step) { return step.what == "rest"; }
bool pullsStrings(const Step& step) { return step.what.ends_with("AnothersMicrophone"); }

/// Where some ideas are missing, the others meet more often. Nothing happens to those who never join.
template <typename Self>
Ideas<Self> someOf(Ideas<Self> ideas, Dice& dice) {
  // The dice are thrown for "join", too; with the two conditions swapped, the same seed would give
  // other throws from there on.
  std::erase_if(ideas, [&](const Idea<Self>& idea) { return dice.oneIn(2) && idea.name != std::string("join"); });
  return ideas;
}

}  // namespace

Steps stepsOf(uint64_t seed) {
  Dice dice(seed);
  // 1s and up to 9000ms more, so a storm ends between 1s and 10s.
  const auto end = 1s + dice.upTo(std::chrono::milliseconds(kLongestStorm - 1s).count());
  Steps steps;
  const Ideas<Person> ideas = dice.oneIn(2) ? kPersonIdeas : someOf(kPersonIdeas, dice);
  for (int i = 0; i < kPeople; ++i) {
    plan(nameOf(i), ideas, /*longestPause=*/40ms, end, dice, steps);
    plan(nameOf(i) + ".callback", ideas, /*longestPause=*/200ms, end, dice, steps);
  }
  plan(Artist::kName, kArtistIdeas, /*longestPause=*/100ms, end, dice, steps);
  plan(Artist::kCallback, kArtistIdeas, /*longestPause=*/500ms, end, dice, steps);
  plan("service", kTroubles, /*longestPause=*/4s, end, dice, steps);
  plan("machine", kMishaps, /*longestPause=*/10s, end, dice, steps);
  plan(Hostile::kName, kHostileIdeas, /*longestPause=*/100ms, end, dice, steps);
  for (const auto& oddity : kOddities) {
    // `below(4)` gives 0 to 3: an oddity with chance 1 comes in one storm of four, one with chance
    // 4 in each.
    if (dice.below(4) >= oddity.chance) continue;
    steps.push_back({0ms, "oddity", oddity.name, static_cast<uint32_t>(dice.below(1'000'000))});
  }
  // With `end` at 5s, the rest is at 5000ms, and from then until 7000ms only the hostile one acts.
  // This is the stretch that `play` takes for a siege.
  if (dice.oneIn(2)) {
    steps.push_back({end, "everybody", "rest", 0});  // What he does to people who do nothing shows best.
    plan(Hostile::kName, kHostileIdeas, /*longestPause=*/50ms, end + 2s, dice, steps, end);
  }
  // What hides the faults of others.
  if (dice.oneIn(2)) std::erase_if(steps, pullsStrings);
  if (dice.oneIn(2)) std::erase_if(steps, isScribble);
  // Must be stable: a hostile step may fall on the very millisecond of the rest and has to stay
  // behind it.
  std::ranges::stable_sort(steps, {}, &Step::at);
  return steps;
}

Scene::Scene(const Steps& steps, Story& story) : steps_(steps), story_(story), service_(settingsFrom(steps)) {
  IWYLEngine::Instance()->init(&login_, service_.url(), "demo", "demo-secret");
  // Waits for `onInitResult`, so nobody is made before the login has its result; 0 is success.
  if (login_.outcome.get_future().get() != 0) story.fault("one can log in", service_.url());
  const bool havePuppeteers = std::ranges::any_of(steps, pullsStrings);
  for (int i = 0; i < kPeople; ++i) {
    // The players keep a reference to the person, which stays good while `people_` grows, as only
    // the pointers move.
    Person& person = *people_.emplace_back(std::make_unique<Person>(nameOf(i), havePuppeteers, story));
    players_[nameOf(i)] = [&person](const Step& step) { person.act(step); };
    players_[nameOf(i) + ".callback"] = [&person](const Step& step) { person.actInCallback(step); };
  }
  players_[Artist::kName] = [this](const Step& step) { artist_.act(step); };
  players_[Artist::kCallback] = [this](const Step& step) { artist_.actInCallback(step); };
  players_["oddity"] = [](const Step&) {};  // The service is so already.
  players_["service"] = [this](const Step& step) { suffer(service_, kTroubles, step); };
  players_["machine"] = [this](const Step& step) { suffer(service_, kMishaps, step); };
  players_[Hostile::kName] = [this](const Step& step) { hostile_.act(step); };
}

// The people go first, so that none of them outlives the engine that he uses.
Scene::~Scene() {
  people_.clear();
  story_.call("everybody", "the engine's release", [] { IWYLEngine::Instance()->release(); });
}

// Without any steps there is still one round, which checks a scene where nothing has happened. A
// rest is never played itself: `begin` is left on it, and the loop steps over it.
void Scene::play() {
  for (auto begin = steps_.begin();; ++begin) {
    const auto end = std::find_if(begin, steps_.end(), isRest);
    // The first stretch is no siege even if all its steps are hostile, as no rest has yet brought
    // the people into a settled state to compare with.
    const bool isSiege = begin != steps_.begin() && std::all_of(begin, end, isHostile);
    const auto before = isSiege ? views() : std::map<std::string, std::string>();
    playTogether({begin, end});
    if (isSiege) {
      // Must come before `rest`, in which the people themselves join, publish and unmute and so
      // change their views.
      story_.hold("nobody ends, mutes or hides another", 30s, [&]() -> std::string {
        const auto now = views();
        // Both maps have the same people as keys, so the first mismatch is somebody whose view has
        // changed.
        const auto changed = std::ranges::mismatch(before, now).in1;
        if (changed == before.end()) return "";
        return changed->first + " saw " + changed->second + ", and then " + now.at(changed->first);
      });
    }
    rest();
    if (end == steps_.end()) return;
    begin = end;
  }
}

void Scene::playTogether(const Steps& steps) {
  std::map<std::string, Steps> parts;
  for (const Step& step : steps) parts[step.who].push_back(step);
  // Counts from the first step, not from the storm's beginning: if a stretch begins at 5020ms,
  // that step is played at once and one at 5100ms follows 80ms later.
  const auto start = std::chrono::steady_clock::now() - (steps.empty() ? 0ms : steps.front().at);
  std::vector<std::thread> threads;
  for (const auto& [who, part] : parts) {
    // The references into `parts` and `players_` stay good because all threads are joined before
    // this function returns.
    threads.emplace_back([this, start, &player = players_.at(who), &part = part] {
      for (const Step& step : part) {
        std::this_thread::sleep_until(start + step.at);
        if (!step.who.starts_with("user")) story_.tell(step.who, step.what);  // They tell more themselves.
        player(step);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

// What must hold

void Scene::rest() {
  story_.tell("everybody", "rest");
  // First, as nobody could get back to a service that is still in trouble.
  recover(service_);
  hostile_.leave();  // What he pretends to show may hide what somebody else does, as long as he is there.
  for (const auto& person : people_) person->calmDown();
  story_.hold("a canvas shows what a new one does", 30s, [&] { return artist_.isPainted(); });
  // At the same time: on a crowded machine, connections get lost in the calm, too.
  const auto all = [&](const auto& how) {
    // An empty string is the least of all, so the maximum is empty only if every answer is.
    // Everybody is asked even after a complaint, so that all get on with mending at the same time.
    std::string missing;
    for (const auto& person : people_) missing = std::max(missing, std::string(how(*person)));
    return missing;
  };
  const auto hold = [&](const std::string& promise, std::chrono::seconds patience, const auto& how) {
    story_.hold(promise, patience, [&] { return all(how); });
  };
  const auto isReady = [](Person& person) { return person.isSeenAndHeard(); };
  const auto settle = [&] {
    story_.hold("the artist gets back into the room", 60s, [&] { return artist_.isReady(); });
    hold("everybody gets back into the room", 60s, [](Person& person) { return person.isInside(); });
    hold("everybody can show something", 60s, isReady);
  };
  // Readiness and `truth()` are asked for at each try, since somebody may lose his connection and
  // come back in between.
  const auto agree = [&] {
    hold("everybody knows who is there and what he shows", 30s, [&](Person& person) {
      const std::string missing = isReady(person);
      return missing.empty() ? person.misses(truth()) : missing;
    });
    story_.hold("the artist knows who is there and what he shows", 30s, [&] {
      const std::string missing = artist_.isReady();
      return missing.empty() ? artist_.misses(truth()) : missing;
    });
  };
  settle();
  agree();  // Also before all join anew, which mends much.
  hold("a preview ends when its camera is published", 10s, [](Person& person) { return person.previews(); });
  // Before the room disappears, as `canDrawAlone` draws on this board.
  hold("everybody can make a whiteboard", 30s, [](Person& person) { return person.hasBoard(); });
  service_.room().disappear();
  hold("everybody can draw while a lost connection returns", 30s, [](Person& person) { return person.canDrawAlone(); });
  service_.room().comeBack();
  settle();
  agree();
  hold("every accepted call has one result", 30s, [](Person& person) { return person.awaits(); });
  // Who starts anew forgets what he has drawn, and so does a service that has lost its memory.
  if (std::ranges::none_of(steps_, isLossOfMemory)) {
    hold("everybody sees the same drawings", 30s, [&](Person& person) {
      // Who agrees with the first person agrees with all who do, so no other pairs need comparing.
      const std::string seen = listOf(person.drawings()), others = listOf(people_.front()->drawings());
      return seen == others ? "" : person.userId() + " sees" + seen + ", not" + others;
    });
    story_.hold("the artist sees the same drawings", 30s, [&] { return artist_.misses(people_.front()->drawings()); });
  }
  for (const auto& speaker : people_) {
    hold("everybody sees a microphone as its owner does", 30s, [&](Person& person) {
      const std::string seen = toString(person.microphoneOf(speaker->userId()));
      const std::string own = toString(speaker->microphoneOf(speaker->userId()));
      return seen == own ? "" : person.userId() + " sees that of " + speaker->userId() + " as " + seen + ", not " + own;
    });
  }
  for (const auto& speaker : people_) {
    hold("everybody hears what is said", 60s, [&](Person& person) {
      // Said again for each question, so that who has just come back does not wait for a word that
      // he missed.
      speaker->say("");
      const std::string missing = person.isInside();
      return missing.empty() ? person.hasHeard(speaker->userId()) : missing;
    });
  }
  for (const auto& person : people_) person->seeAll([&] { return all(isReady); });
  for (const auto& speaker : people_) {
    hold("everybody hears who speaks, and nobody else", 30s, [&](Person& person) {
      if (const std::string missing = isReady(person); !missing.empty()) return missing;
      // Sets his own microphone before he listens. In the first round others may not have muted
      // theirs yet, so early complaints are normal.
      person.speak(&person == speaker.get());
      return person.hearsOnly(speaker->userId());
    });
  }
  // The patience has to be longer than `kToSettle`, or one loss just before would break the
  // promise.
  hold("who is back in the room stays there", 10s, [](Person& person) { return person.losesConnections(); });
  story_.hold("the artist stays in the room, too", 10s, [&] { return artist_.losesConnections(); });
}

std::map<std::string, std::string> Scene::views() {
  std::map<std::string, std::string> views;
  for (const auto& person : people_) views[person->userId()] = person->view();
  return views;
}

// Publications name their owner by node id only, hence the map back to user ids. A user2 with a
// voice, a camera and a screen is in `speakers` once and counts 2 in `videos`.
Truth Scene::truth() {
  Room& room = service_.room("lobby");
  Truth truth;
  std::map<int, std::string> userIds;
  for (const auto& [userId, user] : room.users()) {
    if (!isHonest(userId)) continue;
    truth.users.insert(userId);
    userIds[user.node_id()] = userId;
  }
  for (const room_pdu::RoomResourceInfo& published : room.publications()) {
    // Passes over what belongs to pretenders or to nobody in the room; `[]` would otherwise add an
    // empty name for them.
    if (!userIds.contains(published.owner_id())) continue;
    if (published.stream().type() == room_pdu::audio) {
      truth.speakers.insert(userIds[published.owner_id()]);
    } else {
      ++truth.videos[userIds[published.owner_id()]];
    }
  }
  return truth;
}

}  // namespace wyltest
