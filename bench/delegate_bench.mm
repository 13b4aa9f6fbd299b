// What a callback costs more when it goes to an Objective-C delegate on the main thread, and not to a C++ listener: a
// chat message goes round through the room server in both cases. `LateMainThread` says how late timers of the main
// thread are while a thousand messages a second arrive.

#import <Foundation/Foundation.h>
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <thread>
#include <vector>

#include "objc/values/text.h"
#include "tests/service/standinservice.h"
#include "tests/support/event.h"
#import "wyl/objc/wylchat.h"
#import "wyl/objc/wylengine.h"
#import "wyl/objc/wylroom.h"
#include "wyl/wyl.h"

using namespace qelv::wyl;
using Clock = std::chrono::steady_clock;

@interface Listener : NSObject <WYLEngineDelegate, WYLRoomDelegate, WYLChatDelegate> {
 @public
  int events;
}
@end

@implementation Listener
- (void)onInitResult:(NSInteger)result {
  ++events;
}
- (void)onJoinResult:(NSInteger)result {
  ++events;
}
- (void)onPrivateMessage:(WYLMessage*)message {
  ++events;
}
@end

namespace {

/// Somebody in the room who uses the C++ API.
class Other : public IMChat::IListener {
 public:
  explicit Other(const std::string& userId) : room_(IRoom::obtain("lobby", userId)) {
    chat().setListener(this);
    room_->join({.userId = userId}, "", [this](auto&, int) { event_.happened(); });
    wait();
  }

  IMChat& chat() { return *IMChat::getChat(room_); }
  void wait() {
    if (!event_.waited()) std::abort();
    event_.forget();
  }

 private:
  void onPrivateMessage(const Message& /*message*/) override { event_.happened(); }

  IRoom* const room_;
  wyltest::Event event_;
};

/// One service for all measurements, with Anna who uses the Objective-C API.
class Call {
 public:
  static Call& instance() {
    static auto* const call = new Call;
    return *call;
  }

  void waitForEvents(int count) {
    while (anna_->events < count) {
      @autoreleasepool {
        [[NSRunLoop currentRunLoop] runMode:NSDefaultRunLoopMode beforeDate:[NSDate distantFuture]];
      }
    }
    anna_->events -= count;
  }

  Listener* const anna_ = [[Listener alloc] init];
  std::unique_ptr<Other> bob, carl;

 private:
  Call() {
    @autoreleasepool {
      [[WYLEngine instance] initWithServerUrl:values::toObjC(service_.url())
                                    accessKey:@"demo"
                                    secretKey:@"demo-secret"
                                     delegate:anna_];
      waitForEvents(1);
      WYLRoom* const room = [WYLRoom obtain:@"lobby"];
      [WYLChat getChat:room].delegate = anna_;
      WYLUser* const user = [[WYLUser alloc] initWithUserId:@"anna" userName:@"Anna" userData:nil];
      [room joinWithUser:user delegate:anna_];
      [user release];
      waitForEvents(1);
    }
    bob = std::make_unique<Other>("bob");
    carl = std::make_unique<Other>("carl");
  }

  wyltest::StandInService service_;
};

double medianInMicroseconds(std::vector<Clock::duration>& times) {
  const auto middle = times.begin() + times.size() / 2;
  std::nth_element(times.begin(), middle, times.end());
  return std::chrono::duration<double, std::micro>(*middle).count();
}

/// In turn, and medians: on a busy machine the mean says how busy it is.
void RoundTrip(benchmark::State& state) {
  Call& call = Call::instance();
  std::vector<Clock::duration> toListener, toDelegate;
  const auto measure = [&](const char* userId, auto& times, const auto& wait) {
    const Clock::time_point begin = Clock::now();
    call.carl->chat().sendPrivateMessage("Hello", userId);
    wait();
    times.push_back(Clock::now() - begin);
  };
  for (auto _ : state) {
    measure("bob", toListener, [&] { call.bob->wait(); });
    measure("anna", toDelegate, [&] { call.waitForEvents(1); });
  }
  state.counters["listener_us"] = medianInMicroseconds(toListener);
  state.counters["delegate_us"] = medianInMicroseconds(toDelegate);
}
BENCHMARK(RoundTrip)->UseRealTime()->Iterations(20000)->Unit(benchmark::kMicrosecond);

void LateMainThread(benchmark::State& state) {
  using std::chrono::milliseconds;
  Call& call = Call::instance();
  for (auto _ : state) {
    constexpr int kMessages = 3000;
    std::thread sender([&] {
      Clock::time_point next = Clock::now();
      for (int i = 0; i < kMessages; ++i) {
        call.carl->chat().sendPrivateMessage("Hello", "anna");
        std::this_thread::sleep_until(next += milliseconds(1));
      }
    });
    Clock::duration latest{};
    while (call.anna_->events < kMessages) {
      @autoreleasepool {
        const Clock::time_point due = Clock::now() + milliseconds(10);
        [[NSRunLoop currentRunLoop] runUntilDate:[NSDate dateWithTimeIntervalSinceNow:0.01]];
        latest = std::max(latest, Clock::now() - due);
      }
    }
    call.anna_->events = 0;
    sender.join();
    state.counters["latest_ms"] = std::chrono::duration<double, std::milli>(latest).count();
  }
}
BENCHMARK(LateMainThread)->UseRealTime()->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
