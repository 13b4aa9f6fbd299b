#ifndef WYL_WYLENGINE_LATESHUTDOWN_H_
#define WYL_WYLENGINE_LATESHUTDOWN_H_

#include <functional>

namespace rtcimp {

/// Runs what ends the kit's threads. Called on one of them, by a listener, it returns at once, and `shutDown` runs on a
/// thread of its own: it can only finish after that listener has returned.
void shutDownFromAnywhere(std::function<void()> shutDown);

/// Waits for a shutdown that still runs. False on one of the kit's threads, for which it may be waiting itself.
bool waitForLateShutDown();

}  // namespace rtcimp

#endif  // WYL_WYLENGINE_LATESHUTDOWN_H_
