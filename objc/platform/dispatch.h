#ifndef OBJC_PLATFORM_DISPATCH_H_
#define OBJC_PLATFORM_DISPATCH_H_

#import <Foundation/NSObject.h>

#include <functional>

/// There is one queue, that of the main thread.
enum class dispatch_queue_t { main };

inline dispatch_queue_t dispatch_get_main_queue() { return dispatch_queue_t::main; }

/// Runs `work` on the main thread, never within this call, after what was posted before. From any thread. A lambda does
/// not retain the objects that it captures: give it a `Strong` or a `Weak`. An exception reaches whoever runs the loop,
/// and costs none of the work behind.
void dispatch_async(dispatch_queue_t queue, std::function<void()> work);

namespace platform {

/// For objects that only the main thread may free. Whoever releases one last calls its `dealloc`, which begins with
///
///   if (!platform::mayDealloc(self, [ItsClass class])) return;
///
/// On other threads that is false, and the main thread goes on with the `dealloc` of that class.
bool mayDealloc(id object, Class owner);

/// Part of `startMainQueue`.
void serveMainQueue();

}  // namespace platform

#endif  // OBJC_PLATFORM_DISPATCH_H_
