#include "wyl/global/globalmanager.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

#include "tests/support/loggedlines.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class GlobalManagerTest : public testing::Test {
 protected:
  void TearDown() override { GlobalManager::Destroy(); }
  GlobalManager& manager_ = GlobalManager::Instance();
};

/// Notes its end, and whether `other` was still there.
struct Noting {
  Noting(std::vector<std::string>* ends, std::string name, std::string other = "")
      : ends(ends), name(std::move(name)), other(std::move(other)) {}
  ~Noting() { ends->push_back(name + (GlobalManager::Instance().exists(other) ? " sees " + other : "")); }
  std::vector<std::string>* ends;
  std::string name, other;
};

TEST_F(GlobalManagerTest, DestroysTheNewestFirstWhileTheOlderOnesCanStillBeUsed) {
  std::vector<std::string> ends;
  manager_.CreateShared<Noting>("a", &ends, "a", "b");
  manager_.CreateShared<Noting>("b", &ends, "b", "a");
  manager_.AddByAddress(std::make_shared<Noting>(&ends, "kept by address", "b"));
  const wyltest::LoggedLines log;

  GlobalManager::Destroy();

  EXPECT_THAT(ends, ElementsAre("kept by address sees b", "b sees a", "a"));
  EXPECT_THAT(log.with("global deleter "), ElementsAre(HasSubstr("deleter b\n"), HasSubstr("deleter a\n")));
  EXPECT_FALSE(manager_.exists("a"));
}

TEST_F(GlobalManagerTest, LookUpsKeepFindingTheFirstObjectOfAName) {
  const auto first = manager_.CreateShared<int>("n", 1);
  const auto second = manager_.CreateShared<int>("n", 2);
  EXPECT_EQ(*second, 2);
  EXPECT_EQ(manager_.Get<int>("n"), first);
  EXPECT_EQ(manager_.Get<int>("other"), nullptr);
}

TEST_F(GlobalManagerTest, ThreadsThatAskAtOnceGetOneObject) {
  struct Counted {
    explicit Counted(std::atomic<int>* made) { ++*made; }
  };
  for (int round = 0; round < 100; ++round) {
    std::atomic<int> made{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back([&] { manager_.GetOrCreate<Counted>("one", &made); });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(made, 1);
    GlobalManager::Destroy();
  }
}

TEST_F(GlobalManagerTest, AnObjectRemovedByAddressMayUseTheRegistryInItsDestructor) {
  std::vector<std::string> ends;
  auto object = std::make_shared<Noting>(&ends, "kept");
  const void* address = object.get();
  manager_.AddByAddress(std::move(object));
  manager_.RemoveByAddress(address);
  manager_.RemoveByAddress(address);  // Nothing is left to remove.
  EXPECT_THAT(ends, ElementsAre("kept"));
}

}  // namespace
}  // namespace rtcimp
