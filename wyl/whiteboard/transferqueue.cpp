#include "wyl/whiteboard/transferqueue.h"

#include <utility>

#include "wyl/resultcode.h"

namespace rtcimp {
namespace {

constexpr size_t kMostAtOnce = 4;
constexpr webrtc::TimeDelta kFirstPause = webrtc::TimeDelta::Seconds(1);  // Each further one is twice as long.

}  // namespace

DrawingImages::Transfer TransferQueue::add(Begin begin, Done done) {
  const auto entry = std::make_shared<Entry>(Entry{std::move(begin), std::move(done)});
  waiting_.push_back(entry);
  startNext();
  return entry;
}

void TransferQueue::startNext() {
  while (running_.size() < kMostAtOnce && !waiting_.empty()) {
    const std::weak_ptr<Entry> next = waiting_.front();
    waiting_.pop_front();
    const std::shared_ptr<Entry> entry = next.lock();
    if (!entry) continue;
    const auto place = running_.emplace(running_.end());
    *place = entry->begin(entry->failures, [this, place, next](const std::string& result) {
      const RestFulClient::Call finished = std::move(*place);
      running_.erase(place);
      startNext();
      onEnd(next, result);
    });
    if (*place) continue;
    running_.erase(place);
    tasks_.post(room_.getWorkThread(), [next] {
      if (const std::shared_ptr<Entry> wanted = next.lock()) wanted->done("");
    });
  }
}

void TransferQueue::onEnd(const std::weak_ptr<Entry>& ended, const std::string& result) {
  const std::shared_ptr<Entry> entry = ended.lock();
  if (!entry) return;
  const webrtc::TimeDelta pause = kFirstPause * (1 << entry->failures);
  if (result.empty() && room_.isRoomWorking() == WYL_Success) ++entry->failures;
  if (!result.empty() || entry->failures == mostFailures_) return entry->done(result);
  tasks_.postDelayed(0, room_.getWorkThread(), pause, [this, ended] {
    waiting_.push_back(ended);
    startNext();
  });
}

}  // namespace rtcimp
