#ifndef TESTS_STORM_TRIALS_H_
#define TESTS_STORM_TRIALS_H_

#include <string>

#include "tests/storm/steps.h"

namespace wyltest {

struct Outcome {
  std::string broken;  ///< Which promise, or what else has ended the process. Empty when all went well.
  std::string story;
};

/// These break when a storm is over.
inline constexpr char kAllMemory[] = "all memory comes back";
inline constexpr char kAllDescriptors[] = "no descriptor is left over";

/// Plays the steps in another process, because a fault ends it. `options` are for that.
Outcome playElsewhere(const Steps& steps, const std::string& options = "");

/// Steps that still break the same promise: as many are left out as can be in ten minutes.
Steps shortened(const Steps& steps, const std::string& broken);

}  // namespace wyltest

#endif  // TESTS_STORM_TRIALS_H_
