#ifndef BENCH_WAITS_H_
#define BENCH_WAITS_H_

#include <chrono>

#include "bench/measures.h"

// How long Ben waits for Anna.

namespace wylbench {

struct Joins {
  bool areQuick = true;  ///< The service says that it knows quick ones.
  bool areReady = true;  ///< He has left the room some moments before, and not just now.
};
/// From his wish to join to the first picture of her, when all IP packets meet with this on their way: questions to the
/// service and signalling, too. Only for root.
Measure join(const wyltest::LinkQuality& link, const Joins& joins = {});

// From the end of something bad to fresh pictures and sound.

/// Nobody has a network for so long.
Measure cut(int rounds, std::chrono::seconds time);
/// Both have another address. Only for root.
Measure changeOfNetwork(int rounds);
/// The media server knows nobody any more, as when it starts anew.
Measure restart(int rounds);

}  // namespace wylbench

#endif  // BENCH_WAITS_H_
