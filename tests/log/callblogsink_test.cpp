#include "wyl/log/callblogsink.h"

#include <gmock/gmock.h>

#include <thread>

#include "tests/support/event.h"
#include "wyl/log/log.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

/// Keeps the lines and can hold the delivery thread in its first call.
class Listener : public CallbLogSink::Listener {
 public:
  explicit Listener(size_t expected) : expected_(expected) {}

  void onCallBackLog(std::string line) override {
    called.happened();
    if (blocked) EXPECT_TRUE(goOn.waited());
    lines.push_back(std::move(line));
    if (lines.size() == expected_) complete.happened();
  }

  std::vector<std::string> lines;  // Read after `complete` or `Stop`.
  bool blocked = false;
  wyltest::Event called, goOn, complete;

 private:
  const size_t expected_;
};

void logWhile(const std::atomic<bool>& logging) {
  while (logging) WYL_LOG(INFO) << "noise";
}

/// A running trace; it ends before its listener does.
struct Trace {
  explicit Trace(CallbLogSink::Listener* listener) { CallbLogSink::Instance().Start(listener, "info", "header\n"); }
  ~Trace() { CallbLogSink::Instance().Stop(); }
};

TEST(CallbLogSinkTest, DeliversTheHeaderWithTheFirstLineAndThenEveryLineInOrder) {
  Listener listener(3);
  const Trace trace(&listener);
  WYL_LOG(INFO) << "one";
  WYL_LOG(INFO) << "two";
  ASSERT_TRUE(listener.complete.waited());
  EXPECT_THAT(listener.lines, ElementsAre("header\n", HasSubstr("one\n"), HasSubstr("two\n")));
}

TEST(CallbLogSinkTest, ASlowListenerLosesTheOldestLinesAndHoldsNobodyUp) {
  Listener listener(1 + CallbLogSink::kMaxQueuedLogLines);
  listener.blocked = true;
  const Trace trace(&listener);
  WYL_LOG(INFO) << "first";
  ASSERT_TRUE(listener.called.waited());  // Holds the header; "first" waits.
  for (size_t i = 0; i < CallbLogSink::kMaxQueuedLogLines; ++i) WYL_LOG(INFO) << "line " << i;
  listener.goOn.happened();
  ASSERT_TRUE(listener.complete.waited());
  EXPECT_THAT(listener.lines[1], HasSubstr("line 0\n"));
}

TEST(CallbLogSinkTest, NothingArrivesAfterStopWhileOthersGoOnLogging) {
  std::atomic<bool> logging{true};
  std::thread busy(logWhile, std::cref(logging));
  for (int round = 0; round < 50; ++round) {
    Listener listener(2);  // A late call would use a dead object.
    const Trace trace(&listener);
    EXPECT_TRUE(listener.complete.waited());
  }
  logging = false;
  busy.join();
}

TEST(CallbLogSinkTest, TheListenerMayStopTheTraceAndLog) {
  class StopsItself : public CallbLogSink::Listener {
   public:
    void onCallBackLog(std::string) override {
      ++calls;
      WYL_LOG(INFO) << "from the listener";
      CallbLogSink::Instance().Stop();
      stopped.happened();
    }
    int calls = 0;
    wyltest::Event stopped;
  } listener;
  const Trace trace(&listener);
  WYL_LOG(INFO) << "one";
  ASSERT_TRUE(listener.stopped.waited());
  WYL_LOG(INFO) << "two";
  CallbLogSink::Instance().Stop();
  EXPECT_EQ(listener.calls, 1);
}

}  // namespace
}  // namespace rtcimp
