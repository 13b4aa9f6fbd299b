// Several people do at random what an application can do, while the service is cut off, freezes, refuses and restarts.
// No call may take long, every call that is accepted has one result, and in the end all agree on who is there, what
// everybody publishes and what is drawn, and see it.
//
//   storm [--seconds N] [--seed N] [--log FILE] [SEED_FILE...]
//
// The seeds in the files come first: they have found something before.

#include <getopt.h>

#include <cstdlib>
#include <fstream>
#include <iostream>
#include <memory>
#include <random>

#include "tests/storm/person.h"
#include "tests/storm/weather.h"
#include "tests/support/pretendeddevices.h"
#include "tests/support/xserver.h"
#include "wyl/iwylengine.h"

namespace wyltest {
namespace {

using namespace std::chrono_literals;
using qelv::wyl::IWYLEngine;
using Clock = std::chrono::steady_clock;

constexpr int kPeople = 4;
constexpr auto kLongestStorm = 10s;
constexpr auto kTimeToAgree = 30s;

struct Login : IWYLEngine::IListener {
  void onInitResult(int result) override { outcome.set_value(result); }
  std::promise<int> outcome;
};

Person::Truth truthOf(const Room& room) {
  Person::Truth truth;
  std::map<int, std::string> userIds;
  for (const auto& [userId, user] : room.users()) {
    truth.users.insert(userId);
    userIds[user.node_id()] = userId;
  }
  for (const room_pdu::RoomResourceInfo& published : room.publications()) {
    if (published.stream().type() == room_pdu::audio) truth.speakers.insert(userIds[published.owner_id()]);
    if (published.stream().type() != room_pdu::audio) {
      truth.videos.emplace(userIds[published.owner_id()], published.resource_id());
    }
  }
  return truth;
}

/// Without `haveDrawings` the service has lost some, and so may have those who drew them: who releases a room forgets
/// it.
void agree(const Room& room, std::vector<std::unique_ptr<Person>>& people, bool haveDrawings, Story& story) {
  for (const auto& person : people) person->enter();
  for (const auto& person : people) person->show();
  const auto end = Clock::now() + kTimeToAgree;
  for (const auto& person : people) {
    for (std::string missed; !(missed = person->misses(truthOf(room))).empty();) {
      if (Clock::now() > end) story.fault(person->userId(), missed);
      std::this_thread::sleep_for(20ms);
    }
  }
  for (const auto& person : people) {
    while (haveDrawings && person->drawings() != people.front()->drawings()) {
      if (Clock::now() > end) story.fault(person->userId(), "sees other drawings than " + people.front()->userId());
      std::this_thread::sleep_for(20ms);
    }
  }
  for (const auto& person : people) person->seeAll();
}

void storm(uint64_t seed, Clock::duration length) {
  Story story(seed);
  StandInService service({.pingTimeout = 2000ms, .pingInterval = 300ms, .grace = 3000ms});
  Login login;
  IWYLEngine::Instance()->init(&login, service.url(), "demo", "demo-secret");
  if (login.outcome.get_future().get() != 0) story.fault("storm", "cannot log in");
  {
    Weather weather(service, seed, story);
    std::vector<std::unique_ptr<Person>> people;
    for (int i = 0; i < kPeople; ++i) {
      people.push_back(
          std::make_unique<Person>("user" + std::to_string(i), seed + 10 * (i + 1), /*meddles=*/seed % 2 == 0, story));
    }
    for (const auto end = Clock::now() + length; Clock::now() < end;) weather.change();
    story.tell("storm", "calm");
    for (const auto& person : people) person->calmDown();
    agree(service.room("lobby"), people, !weather.hasForgotten(), story);
  }
  story.call("storm", "the engine's release", [] { IWYLEngine::Instance()->release(); });
  if (getenv("STORM_STORY")) std::cout << story.text();
}

}  // namespace
}  // namespace wyltest

int main(int count, char** arguments) {
  const option names[] = {{"seconds", required_argument, nullptr, 's'},
                          {"seed", required_argument, nullptr, 'n'},
                          {"log", required_argument, nullptr, 'l'},
                          {}};
  const wyltest::PretendedDevices devices;
  const wyltest::XServer display("320x240");
  long seconds = 10;
  uint64_t seed = std::random_device()();
  for (int found; (found = getopt_long(count, arguments, "", names, nullptr)) != -1;) {
    if (found == '?') return 2;
    if (found == 's') seconds = std::strtol(optarg, nullptr, 10);
    if (found == 'l') qelv::wyl::IWYLEngine::setLogParams("info", optarg);
    if (found == 'n') seed = std::strtoull(optarg, nullptr, 10);
  }

  std::vector<uint64_t> known;
  for (int i = optind; i < count; ++i) std::ifstream(arguments[i]) >> known.emplace_back();

  using wyltest::Clock;
  const auto end = Clock::now() + std::chrono::seconds(seconds);
  for (size_t next = 0; Clock::now() < end; ++next) {
    const uint64_t today = next < known.size() ? known[next] : seed++;
    std::cout << "storm " << today << std::endl;
    wyltest::storm(today, std::min<Clock::duration>(end - Clock::now(), wyltest::kLongestStorm));
  }
  return 0;
}
