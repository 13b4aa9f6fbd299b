#ifndef TESTS_SUPPORT_EVENT_H_
#define TESTS_SUPPORT_EVENT_H_

#include "rtc_base/event.h"
#include "tests/support/patience.h"

namespace wyltest {

/// Something that a test waits for, with a limit far above what it takes.
class Event {
 public:
  void happened() { event_.Set(); }
  bool waited() { return event_.Wait(kPatience); }
  /// For what may happen again.
  void forget() { event_.Reset(); }

 private:
  rtc::Event event_{/*manual_reset=*/true, /*initially_signaled=*/false};
};

}  // namespace wyltest

#endif  // TESTS_SUPPORT_EVENT_H_
