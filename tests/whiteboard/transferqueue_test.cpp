#include "wyl/whiteboard/transferqueue.h"

#include <gmock/gmock.h>

#include <string>
#include <utility>
#include <vector>

namespace rtcimp {
namespace {

TEST(TransferQueueTest, LetsAFewRunAtATimeAndTheNextWhenOneEnds) {
  struct Begun {
    int number;
    TransferQueue::Done done;
  };
  std::vector<Begun> begun;
  std::vector<int> heard;
  std::vector<DrawingImages::Transfer> transfers;
  TransferQueue queue;
  for (int i = 0; i < 8; ++i) {
    const auto begin = [&begun, i](TransferQueue::Done done) {
      if (i == 6) return RestFulClient::Call();  // Nothing to transfer.
      begun.push_back({i, std::move(done)});
      return rtcbase::RtHttpRequest::Create("test");
    };
    transfers.push_back(queue.add(begin, [&heard, i](const std::string& /*result*/) { heard.push_back(i); }));
  }
  ASSERT_EQ(begun.size(), 4u);
  transfers[0] = transfers[4] = nullptr;  // The first has begun, the other never does.
  for (size_t i = 0; i < begun.size(); ++i) std::exchange(begun[i].done, nullptr)("");
  EXPECT_THAT(heard, testing::ElementsAre(1, 2, 3, 5, 7));
  EXPECT_EQ(begun.size(), 6u);
}

}  // namespace
}  // namespace rtcimp
