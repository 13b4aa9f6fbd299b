// What bad links do to calls, beside clients of the same media server that are nothing but the media engine.

#include <benchmark/benchmark.h>
#include <sched.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>
#include <thread>
#include <vector>

#include "bench/barecamera.h"
#include "bench/person.h"
#include "tests/service/standinservice.h"
#include "tests/service/tests/engineclient.h"
#include "wyl/mediaext/syntheticcamera.h"

namespace {

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;
using wylbench::BareCamera;
using wylbench::Person;
using wylbench::View;
using wyltest::EngineClient;

/// Of this program alone, which takes root. Else its routes could not be changed.
const bool hasOwnNetwork = unshare(CLONE_NEWNET) == 0 && std::system("ip link set lo up") == 0;

constexpr int kAnna = 1, kBen = 2;

/// Encoders make no two key frames in a short time.
constexpr milliseconds kPause{500};

/// The median and the 95th percentile of all rounds, in milliseconds.
class Times {
 public:
  explicit Times(benchmark::State& state) : state_(state) {}
  ~Times() {
    std::sort(times_.begin(), times_.end());
    state_.counters["median"] = times_[times_.size() / 2];
    state_.counters["p95"] = times_[times_.size() * 95 / 100];
    state_.counters["longest"] = times_.back();
  }

  void add(Clock::time_point begin) {
    const std::chrono::duration<double, std::milli> time = Clock::now() - begin;
    state_.SetIterationTime(time.count() / 1000);
    times_.push_back(time.count());
  }

 private:
  benchmark::State& state_;
  std::vector<double> times_;
};

/// Each round has its own seed, the same for the kit and the bare engine.
wyltest::LinkQuality linkOf(const benchmark::State& state, unsigned round) {
  return {.delay = milliseconds(state.range(0) / 2), .loss = state.range(1) / 100., .seed = round};
}

struct Kit {
  explicit Kit(milliseconds oneWay = {}) : service({.signalLatency = oneWay}) {
    setenv("WYL_CAMERA", "synthetic", /*replace=*/1);
    setenv("WYL_SPEAKER", "/dev/null", /*replace=*/1);
    login = std::make_unique<wylbench::LoggedIn>(service.url());
  }

  wyltest::StandInService service;
  std::unique_ptr<wylbench::LoggedIn> login;
};

/// Ben sees Anna.
struct CallWithKit : Kit {
  CallWithKit() {
    ben.watchNextOn(&view);
    anna.join();
    ben.join();
    anna.video().publishLocalCamera();
    view.awaitPicture();
  }

  Person anna{"anna"}, ben{"ben"};
  View view;
};

std::unique_ptr<BareCamera> openCamera() {
  return std::make_unique<BareCamera>(rtcimp::SyntheticCamera::Create("synthetic-1"),
                                      cricket::VideoFormat(1280, 720, cricket::VideoFormat::FpsToInterval(30), 0));
}

// From the call of `join` to the first picture of somebody who is there. The kit's way to its room server has the same
// delay.

void joinWithKit(benchmark::State& state) {
  Kit kit(milliseconds(state.range(0) / 2));
  Person anna("anna");
  anna.join();
  anna.video().publishLocalCamera();
  kit.service.media().nextStream();

  Times times(state);
  unsigned round = 0;
  for (auto _ : state) {
    std::this_thread::sleep_for(kPause);
    kit.service.media().setLinks(linkOf(state, ++round));
    View view;
    Person ben("ben");
    ben.watchNextOn(&view);
    const auto begin = Clock::now();
    ben.join();
    view.awaitPicture();
    times.add(begin);
  }
}

/// Ben knows of Anna's picture, and asks for it as soon as he can.
void joinWithBareEngine(benchmark::State& state) {
  wyltest::StandInService service;
  const auto camera = openCamera();
  EngineClient anna(service.media().admit(kAnna));
  const cricket::StreamParams stream = anna.publish(camera->source());
  service.media().nextStream();

  Times times(state);
  unsigned round = 0;
  for (auto _ : state) {
    std::this_thread::sleep_for(kPause);
    service.media().setLinks(linkOf(state, ++round));
    const auto begin = Clock::now();
    EngineClient ben(service.media().admit(kBen));
    ben.subscribe(stream);
    try {
      while (!service.media().connected().contains(kBen)) std::this_thread::sleep_for(milliseconds(1));
      service.media().forward(kAnna, {stream.first_ssrc()}, kBen);
      ben.awaitPictures(1);
    } catch (const std::runtime_error&) {  // No picture came for a long time, which is what is noted.
    }
    times.add(begin);
  }
}

// From the end of a cut to the first fresh picture. Nothing gets through for so many seconds.

void returnWithKit(benchmark::State& state) {
  CallWithKit call;

  Times times(state);
  for (auto _ : state) {
    std::this_thread::sleep_for(std::chrono::seconds(2));
    call.service.media().disappear();
    std::this_thread::sleep_for(std::chrono::seconds(state.range(0)));
    const int before = call.view.pictures();
    call.service.media().comeBack();
    const auto begin = Clock::now();
    while (call.view.pictures() == before) std::this_thread::sleep_for(milliseconds(1));
    times.add(begin);
  }
}

/// From the moment at which the media server forgets everybody, as when it starts anew, to the first fresh picture.
void restartWithKit(benchmark::State& state) {
  CallWithKit call;

  Times times(state);
  for (auto _ : state) {
    std::this_thread::sleep_for(std::chrono::seconds(2));
    for (const int nodeId : call.service.media().connected()) call.service.media().dismiss(nodeId);
    const auto begin = Clock::now();
    std::this_thread::sleep_for(kPause);  // Until the last picture on the way has come.
    const int before = call.view.pictures();
    while (call.view.pictures() == before) std::this_thread::sleep_for(milliseconds(1));
    times.add(begin);
  }
}

/// The longest time without a picture after both have got another address.
void changeNetworkWithKit(benchmark::State& state) {
  if (!hasOwnNetwork) return state.SkipWithError("only for root");
  CallWithKit call;

  std::vector<double> gaps;
  int address = 1;
  for (auto _ : state) {
    std::this_thread::sleep_for(std::chrono::seconds(2));
    const std::string route = "ip route replace local 127.0.0.1 dev lo table local src 127.0.0.";
    std::system((route + std::to_string(++address)).c_str());
    Clock::duration longest{};
    const auto end = Clock::now() + std::chrono::seconds(4);
    for (auto last = Clock::now(); last < end;) {
      const int before = call.view.pictures();
      while (call.view.pictures() == before && Clock::now() < end) std::this_thread::sleep_for(milliseconds(1));
      const auto now = Clock::now();
      longest = std::max(longest, now - last);
      last = now;
    }
    gaps.push_back(std::chrono::duration<double, std::milli>(longest).count());
    state.SetIterationTime(gaps.back() / 1000);
  }
  state.counters["longest"] = *std::max_element(gaps.begin(), gaps.end());
}

void returnWithBareEngine(benchmark::State& state) {
  Times times(state);
  for (auto _ : state) {
    wyltest::StandInService service;
    const auto camera = openCamera();
    EngineClient anna(service.media().admit(kAnna)), ben(service.media().admit(kBen));
    const cricket::StreamParams stream = anna.publish(camera->source());
    service.media().nextConnected();
    service.media().nextConnected();
    ben.subscribe(stream);
    service.media().forward(kAnna, {stream.first_ssrc()}, kBen);
    ben.awaitPictures(60);
    service.media().disappear();
    std::this_thread::sleep_for(std::chrono::seconds(state.range(0)));
    service.media().comeBack();
    const auto begin = Clock::now();
    try {
      ben.awaitPicture(1280);
    } catch (const std::runtime_error&) {  // As above.
    }
    times.add(begin);
  }
}

/// Round trip in milliseconds, and loss each way in per cent.
void links(benchmark::internal::Benchmark* benchmark) {
  benchmark->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(40)->ArgNames({"rtt", "loss"});
  for (const auto& [roundTrip, loss] : std::vector<std::pair<int, int>>{{0, 0}, {50, 0}, {50, 10}, {50, 30}}) {
    benchmark->Args({roundTrip, loss});
  }
}

void cuts(benchmark::internal::Benchmark* benchmark) {
  benchmark->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(5)->ArgName("seconds");
  for (const int seconds : {1, 5, 20, 60}) benchmark->Arg(seconds);
}

// The bare engine goes first: both use one cipher library, which the kit keeps ready.
BENCHMARK(joinWithBareEngine)->Apply(links);
BENCHMARK(joinWithKit)->Apply(links);
BENCHMARK(returnWithBareEngine)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(2)->Arg(5)->Arg(20);
BENCHMARK(returnWithKit)->Apply(cuts);
BENCHMARK(restartWithKit)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);
BENCHMARK(changeNetworkWithKit)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(10);

}  // namespace
