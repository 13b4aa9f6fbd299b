#ifndef OBJC_PLATFORM_DISPLAYLINK_H_
#define OBJC_PLATFORM_DISPLAYLINK_H_

#include <functional>
#include <memory>
#include <thread>

/// Calls a function sixty times a second, on a thread of its own, for as long as it lives. Make it on the main thread:
/// whatever still lives when the process exits has made its last call before anything else is taken apart.
class CVDisplayLink {
 public:
  explicit CVDisplayLink(std::function<void()> output);
  CVDisplayLink(const CVDisplayLink&) = delete;
  CVDisplayLink& operator=(const CVDisplayLink&) = delete;
  /// Waits for the call that is running, unless it is within that call: then the thread ends after it.
  ~CVDisplayLink();

 private:
  struct State;
  const std::shared_ptr<State> state_;
  std::thread thread_;
};

#endif  // OBJC_PLATFORM_DISPLAYLINK_H_
