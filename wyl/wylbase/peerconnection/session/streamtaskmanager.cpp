#include "wyl/wylbase/peerconnection/session/streamtaskmanager.h"

#include <algorithm>
#include <utility>

#include "rtc_base/time_utils.h"
#include "wyl/log/log.h"
#include "wyl/resultcode.h"
#include "wyl/wylcommon/values/returntimes.h"

namespace rtcimp {
namespace {

constexpr int kLongestGathering = 10;  // Times the usual one.
constexpr int kRun = 0;                // A timer.

}  // namespace

const MediaTask* StreamTaskManager::find(const Tasks& tasks, const MediaId& media) {
  const auto found =
      std::ranges::find_if(tasks, [&](const MediaTask& task) { return task.mediaId.isSameMedia(media); });
  return found == tasks.end() ? nullptr : &*found;
}

void StreamTaskManager::begin(MediaTask task) {
  WYL_LOG_OF(this, INFO) << task.mediaId.toString();
  const int number = task.number = ++lastNumber_;
  if (MediaTask* const waiting = findBeginning(task.mediaId)) {
    tasks_.cancel(waiting->number);
    task.calls += waiting->calls;
    task.isPatient |= waiting->isPatient;
    *waiting = task;
  } else {
    beginnings_.push_back(task);
  }
  if (!task.isPatient)
    tasks_.postDelayed(number, thread_, returning::kCallWithoutConnection, [this, number] { expire(number); });
  runSoon();
}

void StreamTaskManager::end(MediaTask task) {
  WYL_LOG_OF(this, INFO) << task.mediaId.toString();
  if (MediaTask* const waiting = findBeginning(task.mediaId)) {
    tasks_.cancel(waiting->number);
    abandoned_.push_back(std::move(*waiting));
    beginnings_.erase(beginnings_.begin() + (waiting - beginnings_.data()));
  }
  if (MediaTask* const waiting = find(ends_, task.mediaId)) {
    waiting->calls += task.calls;
  } else {
    ends_.push_back(std::move(task));
  }
  runSoon();
}

void StreamTaskManager::expire(int number) {
  const auto late = std::ranges::find(beginnings_, number, &MediaTask::number);
  if (late == beginnings_.end()) return;
  const MediaTask task = std::move(*late);
  beginnings_.erase(late);
  executor_.giveUp(task, WYL_Error_TimeOut);
}

void StreamTaskManager::start() {
  isStarted_ = true;
  runSoon();
}

void StreamTaskManager::runSoon() {
  const int64_t now = rtc::TimeMillis();
  if (!std::exchange(isRunPosted_, true)) {
    gatherUntil_ = now + kLongestGathering * timeToGather_.ms();
  } else if (now >= gatherUntil_) {
    return;
  }
  tasks_.cancel(kRun);
  tasks_.postDelayed(kRun, thread_, timeToGather_, [this] { run(); });
}

void StreamTaskManager::run() {
  isRunPosted_ = false;
  for (const MediaTask& task : std::exchange(abandoned_, {})) executor_.giveUp(task, WYL_Error_Not_Available);
  if (const Tasks ends = std::exchange(ends_, {}); !ends.empty()) executor_.end(ends);
  if (!isStarted_ || beginnings_.empty()) return;
  const Tasks beginnings = std::exchange(beginnings_, {});
  for (const MediaTask& task : beginnings) tasks_.cancel(task.number);
  executor_.begin(beginnings);
}

void StreamTaskManager::close() {
  tasks_.cancelAll();
  isStarted_ = false;
  run();
  for (const MediaTask& task : std::exchange(beginnings_, {})) {
    if (task.calls > 0) executor_.giveUp(task, WYL_Error_Not_Available);
  }
}

}  // namespace rtcimp
