#ifndef WYL_MEDIAEXT_CODECS_DEVICETHREAD_H_
#define WYL_MEDIAEXT_CODECS_DEVICETHREAD_H_

#include <functional>
#include <memory>
#include <optional>
#include <utility>

#include "api/units/time_delta.h"

namespace rtcimp {

/// Runs the calls of a driver, which may take for ever, on a thread of their own. From one thread.
class DeviceThread {
 public:
  DeviceThread();
  ~DeviceThread();
  DeviceThread(const DeviceThread&) = delete;
  DeviceThread& operator=(const DeviceThread&) = delete;

  /// What `work` returns; nothing if that takes longer than `longest`. From then on nothing runs any more, and what
  /// `work` holds is freed when it returns.
  template <typename Work>
  auto run(Work work, webrtc::TimeDelta longest) {
    const auto result = std::make_shared<std::optional<decltype(work())>>();
    const bool isDone = wait([result, work = std::move(work)]() mutable { *result = work(); }, longest);
    return isDone ? std::move(*result) : std::nullopt;
  }

 private:
  struct Shared;

  bool wait(std::function<void()> work, webrtc::TimeDelta longest);

  const std::shared_ptr<Shared> shared_;
  bool isLate_ = false;
};

}  // namespace rtcimp

#endif  // WYL_MEDIAEXT_CODECS_DEVICETHREAD_H_
