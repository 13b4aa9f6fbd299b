#include "tests/storm/trials.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <iterator>
#include <mutex>
#include <sstream>
#include <thread>
#include <utility>
#include <vector>

#include "tests/support/folder.h"

namespace wyltest {
namespace {

constexpr int kTrialsOfEach = 2;  // A fault may need some luck.
constexpr std::chrono::minutes kLongestSearch{10};
constexpr std::chrono::milliseconds kLongestPause{200};

/// The line that tells it, without what differs from time to time.
std::string brokenPromise(const std::string& story) {
  std::istringstream lines(story);
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("broken promise: ")) return line.substr(0, line.find(" ("));
    if (line.starts_with("SUMMARY: ")) return line;           // A sanitizer's.
    if (line.starts_with("# Fatal error in: ")) return line;  // The media engine's.
  }
  return "the process ends without a word";
}

/// Where nobody does anything any more, no time need pass.
Steps withShorterPauses(Steps steps) {
  std::chrono::milliseconds before{0}, left{0};
  for (Step& step : steps) {
    left += std::max(step.at - before - kLongestPause, std::chrono::milliseconds(0));
    before = std::exchange(step.at, step.at - left);
  }
  return steps;
}

/// Leaves out steps at random: more when that goes well, fewer when it does not, and in the end each one in its turn.
class Search {
 public:
  Search(Steps steps, std::string broken, std::string options)
      : broken_(std::move(broken)), options_(std::move(options)), steps_(std::move(steps)) {}

  Steps run() {
    {
      std::vector<std::jthread> threads(1 + std::thread::hardware_concurrency() / 2);
      for (std::jthread& thread : threads) thread = std::jthread([this] { tryAll(); });
    }
    return steps_;
  }

 private:
  void tryAll() {
    std::unique_lock lock(lock_);
    while (std::chrono::steady_clock::now() < end_ && triedInVain_ < kTrialsOfEach * steps_.size()) {
      const Steps fewer = dice_.oneIn(2) ? withShorterPauses(withoutSome()) : withoutSome();
      lock.unlock();
      const bool isEnough = playElsewhere(fewer, options_).broken == broken_;
      lock.lock();
      part_ = std::clamp(part_ * (isEnough ? 1.5 : 0.8), 1.0 / static_cast<double>(steps_.size() + 1), 0.5);
      if (!isEnough || fewer.size() >= steps_.size()) continue;
      steps_ = fewer;
      triedInVain_ = 0;
      std::cout << steps_.size() << " steps" << std::endl;
    }
  }

  /// What belongs to a fault is often close together: in time, with one person, or of one kind.
  Steps withoutSome() {
    Steps fewer = steps_;
    const auto count = std::max<size_t>(1, static_cast<size_t>(part_ * static_cast<double>(fewer.size())));
    const int order = count == 1 ? 0 : dice_.below(3);
    if (order == 1) std::ranges::stable_sort(fewer, {}, &Step::who);
    if (order == 2) std::ranges::stable_sort(fewer, {}, &Step::what);
    const size_t first = count == 1 ? triedInVain_++ % fewer.size() : dice_.below(fewer.size() - count + 1);
    fewer.erase(fewer.begin() + first, fewer.begin() + first + count);
    std::ranges::stable_sort(fewer, {}, &Step::at);
    return fewer;
  }

  const std::string broken_, options_;
  const std::chrono::steady_clock::time_point end_ = std::chrono::steady_clock::now() + kLongestSearch;

  std::mutex lock_;
  Steps steps_;  // The fewest that are enough.
  double part_ = 0.5;
  size_t triedInVain_ = 0;
  Dice dice_{1};
};

}  // namespace

Outcome playElsewhere(const Steps& steps, const std::string& options) {
  const Folder folder;
  const std::string file = folder.path("steps");
  std::ofstream out(file);
  std::copy(steps.begin(), steps.end(), std::ostream_iterator<Step>(out, "\n"));
  out.close();
  FILE* const program =
      popen(("exec /proc/" + std::to_string(getpid()) + "/exe " + options + " --play " + file + " 2>&1").c_str(), "r");
  std::string story;
  std::array<char, 4096> bytes;
  while (const size_t size = fread(bytes.data(), 1, bytes.size(), program)) story.append(bytes.data(), size);
  const bool isWell = pclose(program) == 0;
  return {isWell ? "" : brokenPromise(story), story};
}

Steps shortened(const Steps& steps, const std::string& broken) {
  const bool isLate = broken.ends_with(kAllMemory) || broken.ends_with(kAllDescriptors);
  return Search(steps, broken, isLate ? "" : "--hasty").run();
}

}  // namespace wyltest
