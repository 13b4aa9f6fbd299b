/*
 * Builds measures of waiting: functions that hold a call for one side, disturb it again and again,
 * and return the median and the 95th percentile in milliseconds. The cut, the change of network
 * and the restart differ in the interruption that they hand to comeBack(), which runs the rounds;
 * join() has a loop of its own, as Ben leaves and returns there. Several measures alter the shared
 * network, so what one sets up may still hold when the next begins.
 */
#include "bench/waits.h"

#include <algorithm>
#include <thread>

namespace wylbench {
namespace {

using namespace std::chrono_literals;
using std::this_thread::sleep_for;

/// Nobody waits longer for a picture.
constexpr auto kPatience = 10s;

/// Of all rounds of something.
class Times {
 public:
  void add(Clock::duration time) { times_.push_back(std::chrono::duration<double, std::milli>(time).count()); }
  // Needs at least one round. Of 20 sorted times, (20 * 95 - 1) / 100 gives index 18, the 19th; of
  // 40 it gives index 37.
  void addTo(std::vector<Value>& values, const std::string& what) {
    std::sort(times_.begin(), times_.end());
    values.push_back({what + ", median, ms", times_[times_.size() / 2]});
    // Of twenty, one may take longer.
    values.push_back({what + ", 95 %, ms", times_[(times_.size() * 95 - 1) / 100]});
  }

 private:
  std::vector<double> times_;
};

/// `interrupt` returns as soon as the media could flow again.
Measure comeBack(int rounds, const std::function<void(Call&)>& interrupt, const std::string& host = kThisMachine) {
  // Captures by value, since the measure runs after comeBack() has returned.
  return [=](Side side) {
    std::unique_ptr<Call> call;
    Times pictures, sound;
    for (int round = 0; round < rounds; ++round) {
      // A call serves for many rounds, and a new one is made after a round in which picture or
      // sound stayed away.
      if (!call) call = callOfBoth(side, /*links=*/{}, host);
      sleep_for(3s);
      interrupt(*call);
      const auto end = Clock::now();
      sleep_for(3s);  // Until an interruption shows.
      const auto picture = [&] { return call->seen().firstTakenAfter(end); };
      const auto voice = [&] { return call->heard().backAfter(end); };
      while (!(picture() && voice()) && Clock::now() < end + kPatience) sleep_for(10ms);
      // What has not come back counts with the full ten seconds, so a failure raises the figures
      // instead of vanishing from them.
      pictures.add(picture().value_or(end + kPatience) - end);
      sound.add(voice().value_or(end + kPatience) - end);
      if (!(picture() && voice())) call.reset();
    }
    std::vector<Value> values;
    pictures.addTo(values, "picture");
    sound.addTo(values, "sound");
    return values;
  };
}

}  // namespace

Measure join(const wyltest::LinkQuality& link, const Joins& joins) {
  return [=](Side side) {
    wyltest::LinkQuality back = link;
    // The way back differs from the way there in nothing but its seed.
    back.seed = 2;
    network.setWay(link, back);
    const auto call = callOfAnna(side, /*link=*/{}, OwnNetwork::kFarEnd, /*hasSizes=*/false, joins.areQuick);
    sleep_for(kSettle);
    Times times;
    for (int round = 0; round < 40; ++round) {
      constexpr auto kPause = 500ms;  // Encoders make no two key frames in a short time.
      // Each round has one pause, and joins.areReady moves it: before Ben leaves, so that he
      // returns at once, or between his leaving and his return.
      if (!joins.areReady) sleep_for(kPause);
      call->leaveBen();
      if (joins.areReady) sleep_for(kPause);
      const auto begin = Clock::now();
      // One round trip, counted as waiting because the clock already runs: 100 ms for a delay of
      // 50.
      if (side == Side::bareEngine) sleep_for(2 * link.delay);  // Its application has to ask somebody, too.
      call->comeBen();
      while (!call->seen().firstTakenAfter(begin) && Clock::now() < begin + kPatience) sleep_for(1ms);
      times.add(Clock::now() - begin);
    }
    std::vector<Value> values;
    times.addTo(values, "first picture");
    return values;
  };
}

Measure cut(int rounds, std::chrono::seconds time) {
  return [=](Side side) {
    const wyltest::LinkQuality none{.loss = 1};
    const auto interrupt = [=](Call&) {
      network.setWay(none, none);
      // The outage lies inside the interruption, so comeBack() starts its clock when packets can
      // pass again.
      sleep_for(time);
      network.setWay({}, {});
    };
    // Clears what an earlier measure, such as join(), has left on the network.
    network.setWay({}, {});
    return comeBack(rounds, interrupt, OwnNetwork::kFarEnd)(side);
  };
}

Measure changeOfNetwork(int rounds) {
  return comeBack(rounds, [](Call&) { network.change(); });
}

Measure restart(int rounds) {
  return comeBack(rounds, [](Call& call) {
    for (const int nodeId : call.media().connected()) call.media().dismiss(nodeId);
  });
}

}  // namespace wylbench
