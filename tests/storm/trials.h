#ifndef TESTS_STORM_TRIALS_H_
#define TESTS_STORM_TRIALS_H_

#include <string>

#include "tests/storm/steps.h"

namespace wyltest {

struct Outcome {
  std::string broken;  ///< Which promise, or what else has ended the process. Empty when all went well.
  std::string story;
};

/// Plays the steps in another process, because a fault ends it.
Outcome playElsewhere(const Steps& steps);

/// The fewest steps that still break the same promise: as many are left out as can be.
Steps shortened(Steps steps, const std::string& broken);

}  // namespace wyltest

#endif  // TESTS_STORM_TRIALS_H_
