#include "objc/platform/displaylink.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <latch>
#include <memory>
#include <semaphore>
#include <thread>

namespace {

TEST(DisplayLinkTest, EndsWithTheCallThatIsRunning) {
  std::latch isCalled(1), mayEnd(1);
  std::atomic<bool> hasEnded{false};
  auto link = std::make_unique<CVDisplayLink>([&] {
    isCalled.count_down();
    mayEnd.wait();
    hasEnded = true;
  });
  isCalled.wait();
  std::thread other([&] { mayEnd.count_down(); });
  link.reset();
  EXPECT_TRUE(hasEnded);
  other.join();
}

TEST(DisplayLinkTest, CanBeDestroyedByItsOwnCall) {
  std::unique_ptr<CVDisplayLink> link;
  std::latch isMade(1), isDestroyed(1);
  link = std::make_unique<CVDisplayLink>([&] {
    isMade.wait();
    link.reset();
    isDestroyed.count_down();
  });
  isMade.count_down();
  isDestroyed.wait();
}

/// A library that takes itself apart when the process exits.
struct Graphics {
  ~Graphics() {
    if (isDrawing) std::_Exit(1);
  }
  std::atomic<bool> isDrawing{false};
};

/// Of the thread that exits.
struct AtExit {
  ~AtExit() { hasBegun.count_down(); }
  std::latch& hasBegun;
};

TEST(DisplayLinkDeathTest, HasMadeItsLastCallBeforeAnExitTakesLibrariesApart) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto exitWhileDrawing = [] {
    static std::counting_semaphore draws(0);
    static std::latch exitHasBegun(1);
    new CVDisplayLink([] {
      static Graphics graphics;
      graphics.isDrawing = true;
      draws.release();
      exitHasBegun.wait();
      for (int i = 0; i < 100; ++i) std::this_thread::yield();  // An exit that does not wait comes first.
      graphics.isDrawing = false;
    });
    draws.acquire();
    [[maybe_unused]] thread_local const AtExit atExit{exitHasBegun};
    std::exit(0);
  };
  EXPECT_EXIT(exitWhileDrawing(), ::testing::ExitedWithCode(0), "");
}

TEST(DisplayLinkDeathTest, ItsCallMayExit) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto exitInACall = [] {
    const CVDisplayLink link([] { std::exit(0); });
    std::latch(1).wait();
  };
  EXPECT_EXIT(exitInACall(), ::testing::ExitedWithCode(0), "");
}

TEST(DisplayLinkDeathTest, ItsCallMayExitWhileAnotherThreadDoes) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto exitTwice = [] {
    static std::atomic<int> ends{0};
    for (int i = 0; i < 20; ++i) {
      std::atexit([] {
        if (++ends > 1) std::_Exit(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
        --ends;
      });
    }
    static std::latch bothExit(2);
    const CVDisplayLink link([] {
      bothExit.arrive_and_wait();
      std::exit(0);
    });
    bothExit.arrive_and_wait();
    std::exit(0);
  };
  EXPECT_EXIT(exitTwice(), ::testing::ExitedWithCode(0), "");
}

}  // namespace
