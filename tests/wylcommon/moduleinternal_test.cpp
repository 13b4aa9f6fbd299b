#include "wyl/wylcommon/moduleinternal.h"

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "tests/support/event.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;

struct Listener {
  void onText(const std::string& text) { texts.push_back(text); }
  std::vector<std::string> texts;  // Written on the signal thread.
};

class Module : public ModuleWithListener<Listener> {
 public:
  void setListener(Listener* listener) { replaceListener(listener); }
  void say(std::string text) {
    notify([text = std::move(text)](Listener& listener) { listener.onText(text); });
  }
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

TEST_F(ModuleInternalTest, AListenerMayGoAsSoonAsItWasReplaced) {
  for (int round = 0; round < 1000; ++round) {
    Listener listener;  // A late call would use a dead object.
    module_.setListener(&listener);
    module_.say("one");
    module_.setListener(nullptr);
  }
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
