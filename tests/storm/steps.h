#ifndef TESTS_STORM_STEPS_H_
#define TESTS_STORM_STEPS_H_

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <istream>
#include <numeric>
#include <ostream>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/storm/dice.h"

namespace wyltest {

/// One thing that somebody does in a storm, with all that chance has to say about it: so it can be done again.
struct Step {
  std::chrono::milliseconds at;  ///< After the beginning.
  std::string who, what;
  uint32_t chance;  ///< The seed of the dice that he throws for it.
};
using Steps = std::vector<Step>;  ///< In the order of their time.

/// As "1520 user2 leave 31": a line for each.
inline std::ostream& operator<<(std::ostream& out, const Step& step) {
  return out << step.at.count() << ' ' << step.who << ' ' << step.what << ' ' << step.chance;
}
inline std::istream& operator>>(std::istream& in, Step& step) {
  std::chrono::milliseconds::rep at = 0;
  in >> at >> step.who >> step.what >> step.chance;
  step.at = std::chrono::milliseconds(at);
  return in;
}

/// Something that one like `Self` may do: a new kind of step is one such function, and its row in a table.
template <typename Self>
struct Idea {
  const char* name;
  void (*act)(Self& self, Dice& dice);
  int chance;  ///< Beside those of his other ideas.
};
template <typename Self>
using Ideas = std::vector<Idea<Self>>;

template <typename Self>
void act(Self& self, const Ideas<Self>& ideas, const Step& step) {
  const auto idea = std::ranges::find(ideas, step.what, &Idea<Self>::name);
  if (idea == ideas.end()) throw std::invalid_argument("nobody knows how to " + step.what);
  Dice dice(step.chance);
  idea->act(self, dice);
}

/// Adds what somebody does from `begin` to `end`.
template <typename Self>
void plan(const std::string& who, const Ideas<Self>& ideas, std::chrono::milliseconds longestPause,
          std::chrono::milliseconds end, Dice& dice, Steps& steps,
          std::chrono::milliseconds begin = std::chrono::milliseconds(0)) {
  const int chances =
      std::accumulate(ideas.begin(), ideas.end(), 0, [](int sum, const Idea<Self>& idea) { return sum + idea.chance; });
  const auto pause = [&] { return dice.upTo(static_cast<int>(longestPause.count())); };
  for (auto at = begin + pause(); at < end; at += pause()) {
    int chance = dice.below(chances);
    const auto idea = std::ranges::find_if(ideas, [&](const Idea<Self>& each) { return (chance -= each.chance) < 0; });
    steps.push_back({at, who, idea->name, static_cast<uint32_t>(dice.below(1'000'000))});
  }
}

}  // namespace wyltest

#endif  // TESTS_STORM_STEPS_H_
