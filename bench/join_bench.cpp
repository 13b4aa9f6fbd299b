// How long the way into a room is on a slow link, counted in its round trips.

#include <benchmark/benchmark.h>

#include <future>

#include "tests/service/standinservice.h"
#include "wyl/iroom.h"
#include "wyl/iwylengine.h"

namespace {

using namespace qelv::wyl;
using std::chrono::milliseconds;

constexpr milliseconds kOneWay{50};

/// To ask the service where the room server is, on the connection of the login; to connect to that, to open the
/// session, and to be let in.
constexpr int kNeeded = 4;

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
  wyltest::StandInService service({.signalLatency = kOneWay, .restLatency = kOneWay});
  const LoggedIn engine(service.url());
  IRoom* const room = IRoom::obtain("lobby");

  std::chrono::duration<double> time{0};
  for (auto _ : state) {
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
  state.counters["needed"] = kNeeded;
}
BENCHMARK(joinOnASlowLink)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);

}  // namespace
