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

TEST_F(PostedTasksTest, CancelsByIdOrAltogetherAndKeepsTheOrderOfTheRest) {
  PostedTasks tasks;
  hold();
  for (int i = 1; i <= 4; ++i) tasks.post(/*id=*/i % 2, thread_.get(), [this, i] { ran_.push_back(i); });
  tasks.cancel(1);
  tasks.post(thread_.get(), [this] { ran_.push_back(5); });
  releaseAndFinish();
  EXPECT_THAT(ran_, ElementsAre(2, 4, 5));
}

TEST_F(PostedTasksTest, ACancelledTaskFreesWhatItCarriesAtOnce) {
  PostedTasks tasks;
  auto carried = std::make_shared<int>(1);
  const std::weak_ptr<int> watched = carried;
  tasks.postDelayed(thread_.get(), TimeDelta::Seconds(3600), [carried = std::move(carried)] {});
  EXPECT_FALSE(watched.expired());
  tasks.cancelAll();
  EXPECT_TRUE(watched.expired());
}

TEST_F(PostedTasksTest, DelayedTasksRunAfterTheirTime) {
  PostedTasks tasks;
  wyltest::Event late;
  tasks.postDelayed(thread_.get(), TimeDelta::Millis(20), [&] {
    ran_.push_back(2);
    late.happened();
  });
  tasks.post(thread_.get(), [this] { ran_.push_back(1); });
  ASSERT_TRUE(late.waited());
  EXPECT_THAT(ran_, ElementsAre(1, 2));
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
  auto* const posting = tasks.get();
  posting->post(thread_.get(), [&] { tasks.reset(); });
  posting->post(thread_.get(), [this] { ran_.push_back(1); });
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
