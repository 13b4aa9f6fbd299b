// How long the way into a room is on a slow link, counted in its round trips.

#include <benchmark/benchmark.h>

#include <future>
#include <thread>

#include "tests/service/standinservice.h"
#include "wyl/iroom.h"
#include "wyl/iwylengine.h"

namespace {

using namespace qelv::wyl;
using std::chrono::milliseconds;

constexpr milliseconds kOneWay{50};

/// To connect to the room server, to open the session, and to be let in. Quick joins take the last two together, and
/// who has a session that is ready only needs the last.
int roundTripsFor(bool isQuick, bool isReady) { return isReady ? 1 : isQuick ? 2 : 3; }

class LoggedIn : public IWYLEngine::IListener {
 public:
  explicit LoggedIn(const std::string& url) {
    IWYLEngine::Instance()->init(this, url, "demo", "demo-secret");
    result_.get_future().wait();
  }
  ~LoggedIn() override { IWYLEngine::Instance()->release(); }
  void onInitResult(int result) override { result_.set_value(result); }

 private:
  std::promise<int> result_;
};

void joinOnASlowLink(benchmark::State& state) {
  const bool isQuick = state.range(0) != 0, isReady = state.range(1) != 0;
  wyltest::StandInService service({.signalLatency = kOneWay, .restLatency = kOneWay, .quickJoins = isQuick});
  const LoggedIn engine(service.url());
  IRoom* const room = IRoom::obtain("lobby");

  std::chrono::duration<double> time{0};
  for (auto _ : state) {
    if (isReady) std::this_thread::sleep_for(std::chrono::seconds(1));
    const auto start = std::chrono::steady_clock::now();
    std::promise<int> joined;
    room->join({.userId = "anna"}, "", [&](const std::string&, int result) { joined.set_value(result); });
    if (joined.get_future().get() != 0) state.SkipWithError("not joined");
    const std::chrono::duration<double> needed = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(needed.count());
    time += needed;
    room->leave(0);
  }
  state.counters["round_trips"] = time / (2 * kOneWay) / static_cast<double>(state.iterations());
  state.counters["needed"] = roundTripsFor(isQuick, isReady);
}
BENCHMARK(joinOnASlowLink)
    ->ArgNames({"quick", "ready"})
    ->ArgsProduct({{1, 0}, {1, 0}})
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(10);

}  // namespace
