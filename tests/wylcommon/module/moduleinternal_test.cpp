#include "wyl/wylcommon/module/moduleinternal.h"

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "tests/support/clock.h"
#include "tests/support/event.h"
#include "tests/support/loggedlines.h"
#include "tests/support/patience.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;

struct Listener {
  void onText(const std::string& text) {
    texts.push_back(text);
    whenCalled();
  }
  std::vector<std::string> texts;  // Written on the signal thread.
  std::function<void()> whenCalled = [] {};
};

class Module : public ModuleWithListener<Listener> {
 public:
  using ModuleWithListener::ModuleWithListener;

  void setListener(Listener* listener) { replaceListener(listener); }
  void say(std::string text) {
    notify([text = std::move(text)](Listener& listener) { listener.onText(text); });
  }
  void answer(const std::string& text) { notifyResult(&Listener::onText, text); }
  rtc::Thread* whereWorkRuns() {
    return onWorkThread([] { return rtc::Thread::Current(); });
  }
  void postWork(std::function<void()> work) { tasks_.post(getWorkThread(), std::move(work)); }
};

class ModuleInternalTest : public testing::Test {
 protected:
  ModuleInternalTest() {
    work_->Start();
    signal_->Start();
    module_.initModule(work_.get(), signal_.get());
  }

  /// What is posted to the thread between `hold` and `release` waits there.
  void hold(rtc::Thread* thread) {
    thread->PostTask([this] { go_.waited(); });
  }
  void release() {
    go_.happened();
    signal_->BlockingCall([] {});
    work_->BlockingCall([] {});
  }

  const std::unique_ptr<rtc::Thread> work_ = rtc::Thread::Create(), signal_ = rtc::Thread::Create();
  wyltest::Event go_;
  Listener first_, second_;
  Module module_;
};

TEST_F(ModuleInternalTest, RunsCallsOnTheWorkThreadAndOnTheCallersWithoutOne) {
  EXPECT_EQ(module_.whereWorkRuns(), work_.get());
  EXPECT_EQ(work_->BlockingCall([this] { return module_.whereWorkRuns(); }), work_.get());
  module_.uninitModule();
  EXPECT_EQ(module_.whereWorkRuns(), rtc::Thread::Current());
}

TEST_F(ModuleInternalTest, KeepsItsFirstThreadsAndTakesTheSignalThreadForAMissingWorkThread) {
  module_.initModule(signal_.get(), work_.get());
  EXPECT_EQ(module_.getWorkThread(), work_.get());
  module_.uninitModule();
  module_.initModule(nullptr, signal_.get());
  EXPECT_EQ(module_.getWorkThread(), signal_.get());
  module_.OnThreadDestroyedSignal(work_.get());
  EXPECT_EQ(module_.getSignalThread(), signal_.get());
  module_.OnThreadDestroyedSignal(signal_.get());
  EXPECT_EQ(module_.getSignalThread(), nullptr);
}

TEST_F(ModuleInternalTest, CallbacksReachTheListenerOfTheirMomentUnlessItWasReplaced) {
  module_.say("nobody listens");
  module_.setListener(&first_);
  hold(signal_.get());
  module_.say("too late");
  work_->BlockingCall([this] { module_.setListener(&second_); });
  module_.say("one");
  module_.say("two");
  release();
  EXPECT_THAT(first_.texts, ElementsAre());
  EXPECT_THAT(second_.texts, ElementsAre("one", "two"));
}

TEST_F(ModuleInternalTest, SaysWhichCallbackKeepsAResultWaiting) {
  const wyltest::LoggedLines log(rtc::LS_WARNING);
  wyltest::Event called;
  first_.whenCalled = [&] {
    called.happened();
    go_.waited();  // For the result.
  };
  module_.setListener(&first_);
  module_.say("news");
  ASSERT_TRUE(called.waited());
  module_.answer("result");
  wyltest::Clock::advance(3000);
  for (int i = 0; i < 2; ++i) work_->BlockingCall([] {});
  EXPECT_EQ(log.with("Listener has not returned").size(), 1u);
  release();
}

TEST_F(ModuleInternalTest, SaysWhichCallbackKeepsTheEndOfItsListenerWaiting) {
  const wyltest::LoggedLines log(rtc::LS_WARNING);
  wyltest::Event called;
  first_.whenCalled = [&] {
    called.happened();
    go_.waited();  // For the thread that takes the listener away.
  };
  module_.setListener(&first_);
  module_.say("news");
  ASSERT_TRUE(called.waited());
  std::thread closing([this] { module_.setListener(nullptr); });
  EXPECT_TRUE(wyltest::comesTrue([&] {
    wyltest::Clock::advance(3000);
    work_->BlockingCall([] {});
    return !log.with("Listener has not returned").empty();
  }));
  release();
  closing.join();
}

TEST_F(ModuleInternalTest, AListenerMayGoAsSoonAsItWasReplaced) {
  for (int round = 0; round < 1000; ++round) {
    Listener listener;  // A late call would use a dead object.
    module_.setListener(&listener);
    module_.say("one");
    module_.setListener(nullptr);
  }
}

TEST_F(ModuleInternalTest, WaitsForTheRunningCallbackOnly) {
  Module other(work_.get(), signal_.get());
  Listener held;
  held.whenCalled = [this] { go_.waited(); };
  other.setListener(&held);
  other.say("of another module");
  module_.setListener(&first_);
  module_.say("waits behind it");
  module_.setListener(&second_);  // Would hang here.
  release();
  EXPECT_THAT(first_.texts, ElementsAre());
}

TEST_F(ModuleInternalTest, WaitsForTheRunningCallbackWhoeverHasReplacedItsListener) {
  wyltest::Event called;
  bool isDone = false;
  first_.whenCalled = [&] {
    module_.setListener(nullptr);
    called.happened();
    for (int i = 0; i < 1000; ++i) std::this_thread::yield();
    isDone = true;
  };
  module_.setListener(&first_);
  module_.say("one");
  called.waited();
  module_.setListener(nullptr);
  EXPECT_TRUE(isDone);
}

TEST_F(ModuleInternalTest, TheSameListenerAgainMissesNothing) {
  module_.setListener(&first_);
  hold(signal_.get());
  module_.say("one");
  work_->BlockingCall([this] { module_.setListener(&first_); });
  release();
  EXPECT_THAT(first_.texts, ElementsAre("one"));
}

TEST_F(ModuleInternalTest, NothingStartsAfterUninit) {
  bool worked = false;
  module_.setListener(&first_);
  hold(signal_.get());
  hold(work_.get());
  module_.say("too late");
  module_.postWork([&] { worked = true; });
  module_.uninitModule();
  module_.say("no thread");
  release();
  EXPECT_THAT(first_.texts, ElementsAre());
  EXPECT_FALSE(worked);
}

}  // namespace
}  // namespace rtcimp
