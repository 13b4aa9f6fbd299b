#ifndef BENCH_THREADTIMES_H_
#define BENCH_THREADTIMES_H_

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <string>

namespace wylbench {

/// The threads of this process, as the system numbers them.
using ThreadIds = std::set<std::string>;

inline ThreadIds runningThreads() {
  ThreadIds ids;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
    ids.insert(thread.path().filename());
  }
  return ids;
}

/// Those that run now and did not run then.
inline ThreadIds threadsSince(const ThreadIds& then) {
  const ThreadIds now = runningThreads();
  ThreadIds added;
  std::set_difference(now.begin(), now.end(), then.begin(), then.end(), std::inserter(added, added.end()));
  return added;
}

inline std::string nameOfThread(const std::string& id) {
  std::string name;
  std::getline(std::ifstream("/proc/self/task/" + id + "/comm"), name);
  return name;
}

/// Seconds that they have spent on processors; nothing for those that have ended.
inline double processorTime(const ThreadIds& threads) {
  constexpr double kNanoseconds = 1e9;
  double time = 0;
  for (const std::string& id : threads) {
    double nanoseconds = 0;
    std::ifstream("/proc/self/task/" + id + "/schedstat") >> nanoseconds;
    time += nanoseconds / kNanoseconds;
  }
  return time;
}

}  // namespace wylbench

#endif  // BENCH_THREADTIMES_H_
