#include "wyl/thread/postedtasks.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "tests/support/event.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using webrtc::TimeDelta;

class PostedTasksTest : public testing::Test {
 protected:
  PostedTasksTest() { thread_->Start(); }

  /// Keeps the thread busy until `release_`, so that what is posted meanwhile waits.
  void hold() {
    wyltest::Event held;
    thread_->PostTask([&] {
      held.happened();
      release_.waited();
    });
    held.waited();
  }
  void releaseAndFinish() {
    release_.happened();
    thread_->BlockingCall([] {});
  }

  const std::unique_ptr<rtc::Thread> thread_ = rtc::Thread::Create();
  wyltest::Event release_;
  std::vector<int> ran_;  // Written on `thread_`.
};

TEST_F(PostedTasksTest, StartsNothingThatWasPostedBeforeACancel) {
  PostedTasks tasks;
  hold();
  tasks.post(thread_.get(), [this] { ran_.push_back(1); });
  tasks.cancelAll();
  tasks.post(thread_.get(), [this] { ran_.push_back(2); });
  tasks.post(thread_.get(), [this] { ran_.push_back(3); });
  releaseAndFinish();
  EXPECT_THAT(ran_, ElementsAre(2, 3));
}

TEST_F(PostedTasksTest, TimersRunAfterTheirTimeUnlessTheirIdIsCancelled) {
  PostedTasks tasks;
  wyltest::Event last;
  for (int i = 1; i <= 3; ++i) {
    tasks.postDelayed(/*id=*/i % 2, thread_.get(), TimeDelta::Millis(10 * i), [this, i] { ran_.push_back(i); });
  }
  tasks.cancel(1);
  tasks.postDelayed(1, thread_.get(), TimeDelta::Millis(30), [&] { last.happened(); });
  tasks.post(thread_.get(), [this] { ran_.push_back(0); });
  ASSERT_TRUE(last.waited());
  EXPECT_THAT(ran_, ElementsAre(0, 2));
}

TEST_F(PostedTasksTest, ACancelledTimerFreesWhatItCarriesAtOnce) {
  PostedTasks tasks;
  for (const bool all : {false, true}) {
    auto carried = std::make_shared<int>(1);
    const std::weak_ptr<int> watched = carried;
    tasks.postDelayed(1, thread_.get(), TimeDelta::Seconds(3600), [carried = std::move(carried)] {});
    EXPECT_FALSE(watched.expired());
    all ? tasks.cancelAll() : tasks.cancel(1);
    EXPECT_TRUE(watched.expired());
  }
}

TEST_F(PostedTasksTest, TheEndOfTheOwnerWaitsForItsRunningTaskAndDropsTheRest) {
  for (int round = 0; round < 200; ++round) {
    auto alive = std::make_unique<std::atomic<bool>>(true);
    auto tasks = std::make_unique<PostedTasks>();
    for (int i = 0; i < 3; ++i) {
      tasks->post(thread_.get(), [&alive] {
        std::this_thread::yield();
        EXPECT_TRUE(*alive);  // A use after the end shows under the address sanitizer.
      });
    }
    tasks.reset();
    alive.reset();
  }
}

TEST_F(PostedTasksTest, ATaskMayDestroyItsOwner) {
  auto tasks = std::make_unique<PostedTasks>();
  hold();
  tasks->post(thread_.get(), [&] { tasks.reset(); });
  tasks->post(thread_.get(), [this] { ran_.push_back(1); });
  releaseAndFinish();
  EXPECT_EQ(tasks, nullptr);
  EXPECT_THAT(ran_, ElementsAre());
}

TEST_F(PostedTasksTest, LeavesARunningTaskAloneWhereItsThreadMayBeWaitingForThisOne) {
  wyltest::Event running;
  {
    PostedTasks tasks(PostedTasks::AtEnd::leaveRunning);
    tasks.post(thread_.get(), [&] {
      running.happened();
      release_.waited();
      ran_.push_back(1);
    });
    ASSERT_TRUE(running.waited());
  }  // Would hang here.
  releaseAndFinish();
  EXPECT_THAT(ran_, ElementsAre(1));
}

}  // namespace
}  // namespace rtcimp
