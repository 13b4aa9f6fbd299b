#ifndef TESTS_SIMULATION_SITUATIONS_H_
#define TESTS_SIMULATION_SITUATIONS_H_

#include <chrono>
#include <string>
#include <vector>

#include "tests/simulation/simulatedcall.h"

namespace wyltest {

/// What the links are like for a while.
struct Phase {
  std::chrono::milliseconds time;
  LinkQuality annas = {}, bens = {};
};

/// A call on some bad link.
struct Situation {
  std::string name, link;
  std::vector<Phase> before;  ///< Nobody looks yet.
  std::vector<Phase> phases;

  /// Who else is on Anna's link, or on Ben's, from the beginning on.
  struct Others {
    int bareCallers = 0;       ///< They send to somebody with a good link.
    int callers = 0;           ///< The same, of the side that is judged.
    int viewers = 0;           ///< Ben's guests, each in a call with somebody who has a good link.
    bool download = false;     ///< At Ben's end.
    bool isMutual = false;     ///< Ben shows himself to Anna, too.
    double lossElsewhere = 0;  ///< Of Anna's words, on the way to somebody with a link of his own.
  } others = {};
  std::chrono::milliseconds joins{0};  ///< So often does somebody join who needs a key frame.
  int fedKbps = 0;                     ///< If this is more, Anna's pictures take that much, whatever the link carries.
  double drift = 0;                    ///< By so much does the server's clock run ahead of Anna's.
};

const std::vector<Situation>& situations();

/// What people notice of it, on average of some calls that differ only by chance.
Impression impressionOf(const Situation& situation, Side side);

}  // namespace wyltest

#endif  // TESTS_SIMULATION_SITUATIONS_H_
