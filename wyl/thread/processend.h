#ifndef WYL_THREAD_PROCESSEND_H_
#define WYL_THREAD_PROCESSEND_H_

namespace rtcimp {

/// An application may exit without a word to the kit. Its global objects are destroyed then, and OpenSSL cleans up
/// behind itself, while other threads go on. So the kit ends first whatever could use either; its threads stay, idle,
/// for the calls of those destructors.

/// From now on an exit of the process runs the function below ahead of everything that was set up before.
void watchForProcessEnd();

/// `end` runs on "SDKThread". It must not wait for "SignalThread": the process may exit from within a callback. Without
/// one, the objects of the registry are destroyed.
void setProcessEnd(void (*end)());

/// Nothing new may begin.
bool isProcessEnding();

/// This process is a fork of the one that has the kit's threads. It shares their sockets, too, so that it must not even
/// wake them.
bool isFork();

}  // namespace rtcimp

#endif  // WYL_THREAD_PROCESSEND_H_
