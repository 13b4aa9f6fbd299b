#include "tests/storm/trials.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <future>
#include <iostream>
#include <iterator>
#include <set>
#include <sstream>
#include <utility>
#include <vector>

#include "tests/support/folder.h"

namespace wyltest {
namespace {

/// A fault that needs some luck shows in one of these.
constexpr int kTrialsAtOnce = 3;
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

Steps shortened(Steps steps, const std::string& broken) {
  const bool isLate = broken.ends_with(kAllMemory) || broken.ends_with(kAllDescriptors);
  const std::string options = isLate ? "" : "--hasty";
  const auto isEnough = [&](const Steps& fewer) {
    std::vector<std::future<Outcome>> trials(kTrialsAtOnce);
    for (auto& trial : trials) trial = std::async(std::launch::async, playElsewhere, fewer, options);
    return std::ranges::count_if(trials, [&](auto& trial) { return trial.get().broken == broken; }) > 0;
  };
  const auto end = std::chrono::steady_clock::now() + kLongestSearch;
  const auto keepIfEnough = [&](const Steps& fewer) {
    if (std::chrono::steady_clock::now() > end || !isEnough(fewer)) return false;
    steps = fewer;
    std::cout << steps.size() << " steps" << std::endl;
    return true;
  };

  std::set<std::string> players;
  for (const Step& step : steps) players.insert(step.who);
  for (const std::string& player : players) {
    Steps fewer = steps;
    if (std::erase_if(fewer, [&](const Step& step) { return step.who == player; }) > 0) keepIfEnough(fewer);
  }
  for (size_t count = steps.size(); count > 0; count /= 2) {
    keepIfEnough(withShorterPauses(steps));
    for (size_t begin = 0; begin < steps.size();) {
      Steps fewer = steps;
      fewer.erase(fewer.begin() + begin, fewer.begin() + std::min(begin + count, steps.size()));
      if (!keepIfEnough(fewer)) begin += count;
    }
  }
  return steps;
}

}  // namespace wyltest
