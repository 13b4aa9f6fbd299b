#include "wyl/whiteboard/transferqueue.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "tests/support/clock.h"
#include "tests/support/fakeroom.h"

namespace rtcimp {
namespace {

using testing::ElementsAre;

class TransferQueueTest : public testing::Test {
 protected:
  struct Begun {
    int number;
    int failures;
    TransferQueue::Done done;
  };

  ~TransferQueueTest() override {
    room_.onSdkThread([this] { queue_.reset(); });
  }

  /// Those in `impossible` cannot begin.
  void add(int number, const std::vector<int>& impossible = {}) {
    const auto begin = [=, this](int failures, TransferQueue::Done done) {
      if (std::ranges::find(impossible, number) != impossible.end()) return RestFulClient::Call();
      begun_.push_back({number, failures, std::move(done)});
      return rtcbase::RtHttpRequest::Create("test");
    };
    const auto done = [=, this](const std::string& result) { heard_.push_back(std::to_string(number) + result); };
    room_.onSdkThread([&] { transfers_.push_back(queue_->add(begin, done)); });
  }

  void finish(size_t index, const std::string& result) {
    room_.onSdkThread([&] { std::exchange(begun_.at(index).done, nullptr)(result); });
  }

  const wyltest::Clock::Stop stop_;
  wyltest::FakeRoom room_;
  std::vector<Begun> begun_;
  std::vector<std::string> heard_;
  std::vector<DrawingImages::Transfer> transfers_;
  std::unique_ptr<TransferQueue> queue_ = std::make_unique<TransferQueue>(room_, /*mostFailures=*/3);
};

TEST_F(TransferQueueTest, LetsAFewRunAtATimeAndTheNextWhenOneEnds) {
  for (int i = 0; i < 8; ++i) add(i, /*impossible=*/{6});
  ASSERT_EQ(begun_.size(), 4u);
  room_.onSdkThread([this] { transfers_[0] = transfers_[4] = nullptr; });  // The first has begun, the other never does.
  for (size_t i = 0; i < begun_.size(); ++i) finish(i, "!");
  EXPECT_THAT(heard_, ElementsAre("1!", "6", "2!", "3!", "5!", "7!"));
  EXPECT_EQ(begun_.size(), 6u);
}

TEST_F(TransferQueueTest, TriesAgainWhatFails) {
  add(1);
  add(2);
  room_.working = 1;
  for (size_t i = 0; i < 4; ++i) {  // Without a connection that proves nothing.
    finish(i, "");
    finish(++i, "");
    EXPECT_EQ(begun_.size(), i + 1);
    wyltest::Clock::skip(1'100);
  }
  room_.working = 0;
  finish(4, "");
  finish(5, "");
  wyltest::Clock::skip(1'100);
  finish(6, "!");
  finish(7, "");
  EXPECT_THAT(heard_, ElementsAre("1!"));
  wyltest::Clock::skip(1'100);
  EXPECT_EQ(begun_.size(), 8u);
  wyltest::Clock::skip(1'100);
  ASSERT_EQ(begun_.size(), 9u);
  EXPECT_EQ(begun_[8].failures, 2);
  finish(8, "");
  EXPECT_THAT(heard_, ElementsAre("1!", "2"));
}

}  // namespace
}  // namespace rtcimp
