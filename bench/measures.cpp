#include "bench/measures.h"

#include <arpa/inet.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <map>
#include <stdexcept>
#include <thread>

#include "bench/clientcall.h"

namespace wylbench {
namespace {

using namespace std::chrono_literals;
using std::this_thread::sleep_for;

/// What goes over a link, in bytes: a stream, and what repairs it.
struct Traffic {
  double stream, repairs;

  Traffic(std::map<uint32_t, wyltest::RtpTraffic> traffic, uint32_t ssrc)
      : stream(static_cast<double>(traffic[ssrc].bytes - traffic[ssrc].repeatedBytes)),
        repairs(static_cast<double>(traffic[ssrc].repeatedBytes + traffic[ssrc + 1].bytes)) {}
};

/// What becomes of Anna's picture from now on.
class Watch {
 public:
  explicit Watch(Call& call) : call_(call) {}

  Sight::Film film() const { return call_.seen().filmOf(begin_, Clock::now()); }
  double voiceDelayMs() const { return call_.heard().delayMsFrom(call_.said(), begin_); }
  double kbps() const {
    return (up().stream - up_.stream) * 8 / 1000 / std::chrono::duration<double>(Clock::now() - begin_).count();
  }
  /// On the way that needs more of them.
  double percentRepairs() const {
    const auto percent = [](const Traffic& now, const Traffic& then) {
      return 100 * (now.repairs - then.repairs) / (now.stream - then.stream);
    };
    return std::max(percent(up(), up_), percent(down(), down_));
  }

 private:
  Traffic up() const { return {call_.media().sentBy(call_.anna()), call_.picture()}; }
  Traffic down() const { return {call_.media().sentTo(call_.ben()), call_.picture()}; }

  Call& call_;
  const Clock::time_point begin_ = Clock::now();
  const Traffic up_ = up(), down_ = down();
};

/// Somebody who fetches a large file from the far end of the way, with TCP.
class Download {
 public:
  Download() {
    const wyltest::Descriptor listener(socket(AF_INET, SOCK_STREAM, 0));
    listen(listener.get(), 1);  // At any port.
    sockaddr_in address = {};
    socklen_t size = sizeof(address);
    getsockname(listener.get(), reinterpret_cast<sockaddr*>(&address), &size);
    address.sin_addr.s_addr = inet_addr(OwnNetwork::kFarEnd);
    if (connect(here_.get(), reinterpret_cast<sockaddr*>(&address), size) != 0) throw std::runtime_error("no download");
    there_ = wyltest::Descriptor(accept(listener.get(), nullptr, nullptr));
    sender_ = std::thread([this] {
      const std::array<char, 10'000> bytes = {};
      while (send(there_.get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) > 0) continue;
    });
    receiver_ = std::thread([this] {
      std::array<char, 10'000> bytes;
      while (recv(here_.get(), bytes.data(), bytes.size(), 0) > 0) continue;
    });
  }
  ~Download() {
    for (const auto* end : {&here_, &there_}) shutdown(end->get(), SHUT_RDWR);
    sender_.join();
    receiver_.join();
  }

 private:
  wyltest::Descriptor here_{socket(AF_INET, SOCK_STREAM, 0)}, there_;
  std::thread sender_, receiver_;
};

}  // namespace

Measure pictures(const Links& links) {
  return [links](Side side) -> std::vector<Value> {
    const auto call = callOfBoth(side, links);
    sleep_for(kSettle);
    const Watch watch(*call);
    sleep_for(30s);
    const Sight::Film film = watch.film();
    return {{"pictures a second", film.picturesASecond},
            {"standstill, % of the time", film.percentStill},
            {"kbit/s", watch.kbps()},
            {"width", static_cast<double>(film.width)},
            {"delay of 95 %, ms", film.delayMs},
            {"repairs, % more traffic", watch.percentRepairs()},
            {"from mouth to ear, ms", watch.voiceDelayMs()},
            {"longest standstill, ms", film.longestStillMs}};
  };
}

Measure narrowViewer(const wyltest::LinkQuality& link, bool hasSizes) {
  return [=](Side side) -> std::vector<Value> {
    const auto call = callOfAnna(side, /*link=*/{}, kThisMachine, hasSizes);
    call->media().changeLinks(call->anna(), {});  // Whichever way she comes from now on.
    call->media().setLinks(link);
    call->comeBen();
    call->media().changeLinks(call->ben(), link);  // The same for him.
    call->media().setLinks({});
    call->comeCarl();
    sleep_for(kSettle);
    const Watch watch(*call);
    const Call::Voice before = call->voiceForBen();
    sleep_for(30s);
    const Sight::Film film = watch.film();
    const Call::Voice after = call->voiceForBen();
    const double lost = after.lost - before.lost;
    std::vector<Value> values = {{"pictures a second", film.picturesASecond},
                                 {"standstill, % of the time", film.percentStill},
                                 {"width", static_cast<double>(film.width)},
                                 {"delay of 95 %, ms", film.delayMs},
                                 {"lost of the voice, %", 100 * lost / (lost + after.arrived - before.arrived)},
                                 {"from mouth to ear, ms", watch.voiceDelayMs()},
                                 {"width on the good link", static_cast<double>(call->widthForCarl())}};
    call->media().changeLinks(call->ben(), {});
    const auto good = Clock::now();
    const auto isLarge = [&] { return call->seen().filmOf(Clock::now() - 1s, Clock::now()).width == Scene::kWidth; };
    while (!isLarge() && Clock::now() < good + 60s) sleep_for(100ms);
    values.push_back({"large on a good link after, s", std::chrono::duration<double>(Clock::now() - good).count()});
    return values;
  };
}

Measure beginning(const Links& links) {
  return [links](Side side) -> std::vector<Value> {
    const auto call = callOfBoth(side, links);
    const Watch watch(*call);
    sleep_for(15s);
    const Sight::Film film = watch.film();
    return {{"pictures a second", film.picturesASecond},
            {"longest standstill, ms", film.longestStillMs},
            {"standstill, % of the time", film.percentStill}};
  };
}

Measure onset(const Links& links) {
  return [links](Side side) -> std::vector<Value> {
    const auto call = callOfBoth(side);
    sleep_for(kSettle);
    const Watch beginning(*call);
    call->media().changeLinks(call->anna(), links.annas);
    call->media().changeLinks(call->ben(), links.bens);
    sleep_for(15s);
    const Sight::Film film = beginning.film();
    const Watch later(*call);
    sleep_for(10s);
    return {{"pictures a second, at first", film.picturesASecond},
            {"longest standstill, ms", film.longestStillMs},
            {"kbit/s after 15 s", later.kbps()}};
  };
}

Measure swings(const wyltest::LinkQuality& one, const wyltest::LinkQuality& other) {
  return [=](Side side) -> std::vector<Value> {
    const auto call = callOfAnna(side, other);
    call->media().setLinks({});
    call->comeBen();
    sleep_for(kSettle);
    const Watch watch(*call);
    for (int i = 0; i < 8; ++i) {
      call->media().changeLinks(call->anna(), i % 2 == 0 ? one : other);
      sleep_for(5s);
    }
    const Sight::Film film = watch.film();
    return {{"standstill, % of the time", film.percentStill},
            {"longest standstill, ms", film.longestStillMs},
            {"kbit/s", watch.kbps()}};
  };
}

Measure sharedLink(const wyltest::LinkQuality& link) {
  return [link](Side side) -> std::vector<Value> {
    const auto begin = [](Side side) {
      auto call = callOfAnna(side, /*link=*/{}, OwnNetwork::kFarEnd);
      call->comeBen();
      return call;
    };
    network.setWay(link, {.delay = link.delay});
    double kbps = 0, neighboursKbps = 0, percentStill = 0;
    for (const bool isFirst : {true, false}) {  // Who has the link to himself at first has more of it for a while.
      const auto first = begin(isFirst ? side : Side::bareEngine);
      sleep_for(kSettle);
      const auto second = begin(isFirst ? Side::bareEngine : side);
      sleep_for(2 * kSettle);
      const Watch watch(isFirst ? *first : *second), neighbours(isFirst ? *second : *first);
      sleep_for(45s);
      kbps += watch.kbps() / 2;
      neighboursKbps += neighbours.kbps() / 2;
      percentStill += watch.film().percentStill / 2;
    }
    return {{"kbit/s", kbps},
            {"kbit/s of the neighbour", neighboursKbps},
            {"% of what he gets", 100 * kbps / neighboursKbps},
            {"standstill, % of the time", percentStill}};
  };
}

Measure sharedHome(const wyltest::LinkQuality& link) {
  return [link](Side side) -> std::vector<Value> {
    network.setWay({}, {});
    const auto call = callOfAnna(side, /*link=*/{}, OwnNetwork::kFarEnd);
    network.setWay({.delay = link.delay}, link);
    call->comeBen();
    call->comeCarl();
    const Download file;
    sleep_for(kSettle);
    const Watch watch(*call);
    sleep_for(30s);
    const Sight::Film film = watch.film();
    return {{"standstill, % of the time", film.percentStill},
            {"delay of 95 %, ms", film.delayMs},
            {"from mouth to ear, ms", watch.voiceDelayMs()}};
  };
}

Measure stall(std::chrono::milliseconds time) {
  return [time](Side side) -> std::vector<Value> {
    const auto call = callOfBoth(side);
    const auto delay = [&](std::chrono::milliseconds delay) {
      for (const int nodeId : {call->anna(), call->ben()}) call->media().changeLinks(nodeId, {.delay = delay});
    };
    sleep_for(kSettle);
    for (auto left = time; left > 0ms; left -= 10ms) {
      delay(left);
      sleep_for(10ms);
    }
    delay(0ms);
    sleep_for(5s);
    const Watch later(*call);
    sleep_for(10s);
    return {{"from mouth to ear, ms", later.voiceDelayMs()}, {"delay of 95 %, ms", later.film().delayMs}};
  };
}

Measure recovery(const wyltest::LinkQuality& link, std::chrono::seconds time) {
  return [link, time](Side side) -> std::vector<Value> {
    const auto call = callOfBoth(side);
    sleep_for(kSettle);
    call->media().changeLinks(call->anna(), link);
    sleep_for(time);
    call->media().changeLinks(call->anna(), {});
    sleep_for(5s);
    const Watch later(*call);
    sleep_for(10s);
    return {{"kbit/s", later.kbps()}, {"delay of 95 %, ms", later.film().delayMs}};
  };
}

Measure speech(const Links& links) {
  return [links](Side side) -> std::vector<Value> {
    ClientCall call(engineOf(side), links.annas, /*sizes=*/0);
    call.media().setLinks(links.bens);
    call.comeBen();
    sleep_for(kSettle);
    constexpr std::chrono::duration<double> kTime = 60s;
    const auto bytes = [&] { return static_cast<double>(call.media().sentBy(call.anna())[call.voice()].bytes); };
    const auto begin = Clock::now();
    const double bytesBefore = bytes();
    const ClientCall::Samples before = call.samples();
    sleep_for(kTime);
    const ClientCall::Samples after = call.samples();
    return {{"made up, %", 100 * (after.madeUp - before.madeUp) / (after.all - before.all)},
            {"from mouth to ear, ms", call.heard().delayMsFrom(call.said(), begin)},
            {"kbit/s", (bytes() - bytesBefore) * 8 / 1000 / kTime.count()}};
  };
}

}  // namespace wylbench
