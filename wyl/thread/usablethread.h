#ifndef WYL_THREAD_USABLETHREAD_H_
#define WYL_THREAD_USABLETHREAD_H_

#include <type_traits>
#include <utility>

#include "rtc_base/thread.h"
#include "wyl/thread/processend.h"

namespace rtcimp {

/// Whether work for a thread of the kit would ever run. The system may have refused the thread, and a fork of the
/// process has none.
inline bool isUsable(const rtc::Thread* thread) { return thread && !isFork(); }

/// Runs the call there and gives back its result, or an empty one.
template <typename Call>
std::invoke_result_t<Call> callOn(rtc::Thread* thread, Call&& call) {
  if (!isUsable(thread)) return std::invoke_result_t<Call>();
  return thread->BlockingCall(std::forward<Call>(call));
}

}  // namespace rtcimp

#endif  // WYL_THREAD_USABLETHREAD_H_
