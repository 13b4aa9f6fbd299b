#ifndef BENCH_ONEPROCESSOR_H_
#define BENCH_ONEPROCESSOR_H_

#include <dlfcn.h>
#include <unistd.h>

/// Lets the media engine believe that there is one processor. An encoder with several threads has them wait for each
/// other without a pause, and on a busy machine that is all one would measure. For one source file of a program; the
/// libraries that it loads see it, too.
extern "C" __attribute__((visibility("default"))) long sysconf(int name) noexcept {
  static const auto system = reinterpret_cast<long (*)(int)>(dlsym(RTLD_NEXT, "sysconf"));
  return name == _SC_NPROCESSORS_ONLN ? 1 : system(name);
}

#endif  // BENCH_ONEPROCESSOR_H_
