/*
 * Puts three speakers in one room through a seeded series of random troubles and checks what each
 * hears of the others. They send rising numbers, so that repeats and gaps show in the lists. After
 * fifteen rounds the test rejoins and speaks until fresh numbers get through, releases the engine
 * and then compares. Repeats are looked for with every seed, gaps just where nobody leaves.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "tests/service/pdu.h"
#include "tests/service/standinservice.h"
#include "tests/storm/dice.h"
#include "tests/support/clock.h"
#include "tests/support/enginelogin.h"
#include "tests/support/participant.h"
#include "tests/support/patience.h"
#include "wyl/iwylengine.h"
#include "wyl/resultcode.h"
#include "wyl/roomoption.h"

namespace {

using namespace std::chrono_literals;
using wyltest::Dice;
using wyltest::Participant;

/// Says numbers, each higher than the last, and knows which of them the kit has taken.
struct Speaker : Participant {
  explicit Speaker(const std::string& userId) : Participant("lobby", userId) {
    room->setOption(qelv::wyl::ro_reconnect_times, "1000");  // However many troubles come at once.
  }

  // A number is used up even when sending fails, so it never stands for two messages: if 3 is
  // refused after 1 and 2, the next is 4 and said holds 1, 2, 4.
  void say() {
    if (chat().sendPublicMessage(std::to_string(++last)) == WYL_Success) said.push_back(last);
  }

  std::vector<int> heardOf(const Speaker& speaker) const {
    std::vector<int> numbers;
    for (const std::string& line : heard()) {
      const std::string_view kMessage = "onPublicMessage ";
      // The name has to end the line, and stoi stops at the first character after the digits:
      // "onPublicMessage 12 anna" gives 12 for anna.
      const bool isHis = line.starts_with(kMessage) && line.ends_with(" " + speaker.self.userId);
      if (isHis) numbers.push_back(std::stoi(line.substr(kMessage.size())));
    }
    return numbers;
  }

  int last = 0;
  std::vector<int> said;
};

class SayingTest : public testing::TestWithParam<int> {
 protected:
  SayingTest() { login_.to(service_); }

  /// Happens to the service or to one of those who are there.
  void befall(Speaker& speaker, int trouble, Dice& dice) {
    switch (trouble) {
      case 0:
        speaker.room->reConnect();
        return;
      case 1:
        return service_.room().cutConnections();
      case 2:
        return service_.room().loseConnections();
      case 3:
      case 4: {
        const auto stop = trouble == 3 ? &wyltest::RoomServer::staySilent : &wyltest::RoomServer::hang;
        (service_.room().*stop)(true);
        // Ten numbers are said while the service is stopped, and the second pause lets time pass
        // before it is switched back.
        for (int i = 0; i < 5; ++i) speaker.say();
        pause(dice);
        for (int i = 0; i < 5; ++i) speaker.say();
        pause(dice);
        return (service_.room().*stop)(false);
      }
      // Drawn as 5 or 6, and only when not all have to stay.
      default:
        speaker.room->leave(0);
        speaker.join();
    }
  }

  /// For the service, for the kit or for both.
  static void pause(Dice& dice) {
    if (dice.oneIn(2)) std::this_thread::sleep_for(dice.upTo(20));
    if (dice.oneIn(2)) wyltest::Clock::skip(dice.below(3000));
  }

  // Odd seeds get a latency of 5 ms, even ones none.
  wyltest::StandInService service_{{.signalLatency = GetParam() % 2 * 5ms}};

 private:
  wyltest::EngineLogin login_;
};

TEST_P(SayingTest, NobodyHearsTwiceWhatIsSaidOnceAndWhoStaysHearsAll) {
  Dice dice(GetParam());
  const bool doAllStay = dice.oneIn(2);
  Speaker anna("anna"), bob("bob"), cleo("cleo");
  const std::array people = {&anna, &bob, &cleo};
  for (Speaker* const speaker : people) {
    speaker->join();
    speaker->hears("onJoinResult 0");
  }
  for (int round = 0; round < 15; ++round) {
    for (int i = dice.below(20); i > 0; --i) people[dice.below(3)]->say();
    befall(*people[dice.below(3)], dice.below(doAllStay ? 5 : 7), dice);
    for (int i = dice.below(5); i > 0; --i) people[dice.below(3)]->say();
    pause(dice);
  }

  // Until all have heard something new of each other.
  for (Speaker* const speaker : people) {
    // Only higher numbers count, so nothing heard before this point can end the wait.
    const int before = speaker->last;
    const auto hasHeard = [&](const Speaker* listener) {
      const std::vector<int> heard = listener->heardOf(*speaker);
      return listener == speaker || (!heard.empty() && heard.back() > before);
    };
    EXPECT_TRUE(wyltest::comesTrue([&] {
      for (Speaker* const person : people) person->join();
      speaker->say();
      wyltest::Clock::skip(100);
      std::this_thread::sleep_for(10ms);
      return std::ranges::all_of(people, hasHeard);
    }));
  }
  qelv::wyl::IWYLEngine::Instance()->release();

  for (const Speaker* const speaker : people) {
    for (const Speaker* const listener : people) {
      if (listener == speaker) continue;
      SCOPED_TRACE(listener->self.userId + " hears " + speaker->self.userId);
      std::vector<int> heard = listener->heardOf(*speaker);
      if (doAllStay) {  // What was said last may still be on its way.
        // What was heard has to be the beginning of what was taken: with 1, 2, 4 said, hearing 1,
        // 2 passes and 1, 4 fails.
        EXPECT_TRUE(std::equal(heard.begin(), heard.end(), speaker->said.begin())) << testing::PrintToString(heard);
      }
      // Brings equal numbers together, as 1, 2, 1 becomes 1, 1, 2. This has to follow the check
      // above, which needs the order of arrival.
      std::ranges::sort(heard);
      EXPECT_EQ(std::ranges::adjacent_find(heard), heard.end()) << testing::PrintToString(heard);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Seeds, SayingTest, testing::Range(1, 9));

}  // namespace
