#include "wyl/whiteboard/transferqueue.h"

#include <string>
#include <utility>

namespace rtcimp {
namespace {

constexpr size_t kMostAtOnce = 4;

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
    *place = entry->begin([this, place, next](const std::string& result) {
      const RestFulClient::Call finished = std::move(*place);
      running_.erase(place);
      startNext();
      if (const std::shared_ptr<Entry> wanted = next.lock()) wanted->done(result);
    });
    if (!*place) running_.erase(place);
  }
}

}  // namespace rtcimp
